import { createApp } from 'vue'
import App from '#src/App.vue'
import { initLanguage } from '#src/app/language.ts'
import { followKeyboard } from '#src/runtime/keyboard.ts'
import { followUpdates } from '#src/runtime/updates.ts'
import '#src/static/base.css'
import '#src/static/tokens.css'

followUpdates()
await initLanguage()
followKeyboard()
createApp(App).mount('#app')
