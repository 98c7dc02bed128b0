import '#src/runtime/polyfills.ts'
import { createApp } from 'vue'
import App from '#src/App.vue'
import { loadMissingLanguage } from '#src/app/changeLanguage.ts'
import { initLanguage } from '#src/app/language.ts'
import { restoreAndSyncTabSignIn } from '#src/app/account/loginInfo.ts'
import { cleanCopiedText } from '#src/device/clipboard.ts'
import { keepCodesOverReload } from '#src/device/scannedCodes.ts'
import { listenToHandScanner } from '#src/device/handScanner.ts'
import { trackFirstTapOrKey } from '#src/runtime/loadChunk.ts'
import { keepFocusInDialog } from '#src/runtime/backButton.ts'
import { blockKeysWhileSaving, ignoreHeldKeys } from '#src/runtime/dialogs.ts'
import { trackKeyboard } from '#src/runtime/keyboard.ts'
import { blurFieldOnTap } from '#src/runtime/blurFieldOnTap.ts'
import { registerServiceWorker } from '#src/runtime/offline.ts'
import { firstPage } from '#src/runtime/routes.ts'
import { restoreLostFocus } from '#src/runtime/restoreLostFocus.ts'
import { ignoreDoubleTaps } from '#src/runtime/doubleTaps.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'

declare global {
  /** Set by the phone shell before the app starts. Browsers don't have it. */
  var Capacitor: { isNativePlatform(): boolean } | undefined
}

/** Whether a link has opened a page of the app. Without one the app begins with the sign-in. */
const isOpenedByLink = () => ![undefined, '', firstPage].includes(location.hash.slice(1).split('?')[0])

// iPhones only show that a button is pressed if the page listens for touches.
document.addEventListener('touchstart', () => {}, { passive: true })
trackFirstTapOrKey()
// Must come before everything else that listens for taps.
ignoreDoubleTaps()
restoreAndSyncTabSignIn()
trackKeyboard()
blurFieldOnTap()
keepFocusInDialog()
restoreLostFocus()
blockKeysWhileSaving()
ignoreHeldKeys()
listenToHandScanner()
keepCodesOverReload()
cleanCopiedText()
await initLanguage(isOpenedByLink())
createApp(App).mount('#app')
void loadMissingLanguage()
if (globalThis.Capacitor?.isNativePlatform()) void import('#src/shell.ts').then(({ installPhoneFunctions }) => installPhoneFunctions())
else void registerServiceWorker().catch(() => {})
