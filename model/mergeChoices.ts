/**
 * Merges the choices of two users: takes the `latest` choice, adds what this user has selected, and removes what they have
 * deselected, compared with the `original` choice that they were shown.
 */
export const mergeChoices = <T>(latest: readonly T[], original: readonly T[], selected: readonly T[]) =>
  [
    ...latest.filter(choice => selected.includes(choice) || !original.includes(choice)),
    ...selected.filter(choice => !latest.includes(choice) && !original.includes(choice)),
  ]
