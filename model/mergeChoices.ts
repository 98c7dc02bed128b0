/**
 * Merges the choices of two people: takes the `latest` choice, adds what this person has selected, and removes what they
 * have deselected, compared with the choice that they were `shown`.
 */
export const mergeChoices = <T>(today: readonly T[], shown: readonly T[], typed: readonly T[]) =>
  [
    ...today.filter(each => typed.includes(each) || !shown.includes(each)),
    ...typed.filter(each => !today.includes(each) && !shown.includes(each)),
  ]
