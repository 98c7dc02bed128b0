import '#src/runtime/polyfills.ts'
import { createApp } from 'vue'
import { initGuestLanguage } from '#src/app/language.ts'
import '#src/static/tokens.css'
import '#src/static/base.css'
import SharedSale from './SharedSale.vue'

/** The small page of customers who follow a link to their sale: it loads nothing of the app but what it draws. */
const isSpoken = await initGuestLanguage()
createApp(SharedSale, { isSpoken }).mount('#app')
