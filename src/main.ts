import '#src/runtime/olderPhones.ts'
import { createApp } from 'vue'
import App from '#src/App.vue'
import { initLanguage } from '#src/app/language.ts'
import { showStoredStore } from '#src/app/account/loginInfo.ts'
import { followHandScanner } from '#src/device/handScanner.ts'
import { awaitFirstTap } from '#src/runtime/bring.ts'
import { followKeyboard } from '#src/runtime/keyboard.ts'
import { startOffline } from '#src/runtime/offline.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'

declare global {
  /** Phone shells put it there before the app starts. */
  var Capacitor: { isNativePlatform(): boolean } | undefined
}

// iPhones show what is pressed only where somebody listens for touches.
document.addEventListener('touchstart', () => {}, { passive: true })
awaitFirstTap()
showStoredStore()
followKeyboard()
followHandScanner()
await initLanguage()
createApp(App).mount('#app')
if (globalThis.Capacitor?.isNativePlatform()) void import('#src/shell.ts').then(({ useShell }) => useShell())
else void startOffline().catch(() => {})
