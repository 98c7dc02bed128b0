/**
 * Merges the choices of two people: takes the `latest` choice, adds what this person has selected, and removes what they
 * have deselected, compared with the choice that they were `shown`.
 */
export const mergeChoices = <T>(latest: readonly T[], shown: readonly T[], selected: readonly T[]) =>
  [
    ...latest.filter(choice => selected.includes(choice) || !shown.includes(choice)),
    ...selected.filter(choice => !latest.includes(choice) && !shown.includes(choice)),
  ]
