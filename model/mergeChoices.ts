/** What is chosen today, with what a person added and without what he took off in the list that he was shown. */
export const mergeChoices = <T>(today: readonly T[], shown: readonly T[], typed: readonly T[]) =>
  [
    ...today.filter(each => typed.includes(each) || !shown.includes(each)),
    ...typed.filter(each => !today.includes(each) && !shown.includes(each)),
  ]
