import type { Route } from '#server/http.ts'
import type { StoreSeed } from '#server/stores/newStore.ts'

/** One business area of the store server: its tables, what a new store starts with, and its routes. */
export interface Domain {
  tables?: string
  seed?: StoreSeed
  routes: Route[]
}
