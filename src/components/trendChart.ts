import { defineAsyncComponent, h } from 'vue'

/** As high as the chart will be: what stands below doesn't move when it comes. */
const space = () => h('div', { style: { height: '216px' } })

/** Brings the drawing while a page still waits for its figures. */
export const fetchChart = () => import('#src/components/TrendChart.vue')

/** Columns over time, or side by side; the drawing arrives when a page first shows one. */
export const TrendChart = defineAsyncComponent({ loader: fetchChart, loadingComponent: space, delay: 0 })
