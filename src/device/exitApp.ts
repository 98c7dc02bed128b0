/** Ends the app. A browser closes only the tabs that a page opened: any other is left empty. */
export const exitApp = () => {
  window.close()
  location.replace('about:blank')
}
