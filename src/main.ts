import '#src/runtime/olderPhones.ts'
import { createApp } from 'vue'
import App from '#src/App.vue'
import { awaitLanguage } from '#src/app/changeLanguage.ts'
import { initLanguage } from '#src/app/language.ts'
import { showStoredStore } from '#src/app/account/loginInfo.ts'
import { keepCodes } from '#src/device/codes.ts'
import { followHandScanner } from '#src/device/handScanner.ts'
import { awaitFirstTap } from '#src/runtime/bring.ts'
import { keepCursorOnTop } from '#src/runtime/covers.ts'
import { holdKeys, pressOnce } from '#src/runtime/dialogs.ts'
import { followKeyboard } from '#src/runtime/keyboard.ts'
import { leaveFieldsByTaps } from '#src/runtime/leftFields.ts'
import { startOffline } from '#src/runtime/offline.ts'
import { firstPage } from '#src/runtime/routes.ts'
import { catchCursor } from '#src/runtime/lostCursor.ts'
import { leaveOutSecondTaps } from '#src/runtime/secondTaps.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'

declare global {
  /** Phone shells put it there before the app starts. */
  var Capacitor: { isNativePlatform(): boolean } | undefined
}

/** Whether a link has opened a page of the app: all other ways begin at the sign-in. */
const isLed = () => ![undefined, '', firstPage].includes(location.hash.slice(1).split('?')[0])

// iPhones show what is pressed only where somebody listens for touches.
document.addEventListener('touchstart', () => {}, { passive: true })
awaitFirstTap()
// Before all that listens to taps.
leaveOutSecondTaps()
showStoredStore()
followKeyboard()
leaveFieldsByTaps()
keepCursorOnTop()
catchCursor()
holdKeys()
pressOnce()
followHandScanner()
keepCodes()
await initLanguage(isLed())
createApp(App).mount('#app')
void awaitLanguage()
if (globalThis.Capacitor?.isNativePlatform()) void import('#src/shell.ts').then(({ useShell }) => useShell())
else void startOffline().catch(() => {})
