import { createApp } from 'vue'
import App from '#src/App.vue'
import { initLanguage } from '#src/app/language.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'

await initLanguage()
createApp(App).mount('#app')
