import { createApp } from 'vue'
import App from '#src/App.vue'
import { initLanguage } from '#src/app/language.ts'
import { followHandScanner } from '#src/device/handScanner.ts'
import { followKeyboard } from '#src/runtime/keyboard.ts'
import { startOffline } from '#src/runtime/offline.ts'
import { followUpdates } from '#src/runtime/updates.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'

followUpdates()
followKeyboard()
followHandScanner()
await initLanguage()
createApp(App).mount('#app')
void startOffline().catch(() => {})
