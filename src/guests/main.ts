import '#src/runtime/polyfills.ts'
import { createApp } from 'vue'
import { initGuestLanguage } from '#src/app/language.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'
import SharedSale from './SharedSale.vue'

/** The page for customers who open the link to their sale. It loads only the parts of the app that it needs. */
const isSpoken = await initGuestLanguage()
createApp(SharedSale, { isSpoken }).mount('#app')
