/** Browsers only close a tab that was opened by another page. In any other tab the app is replaced by an empty page. */
export const exitApp = () => {
  window.close()
  location.replace('about:blank')
}
