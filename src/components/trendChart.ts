import { defineAsyncComponent } from 'vue'

/** Columns over time, or side by side; the drawing arrives when a page first shows one. */
export const TrendChart = defineAsyncComponent(() => import('#src/components/TrendChart.vue'))
