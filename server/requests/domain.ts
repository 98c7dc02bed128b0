import type { StoreSeeds } from '#server/data/seeds.ts'
import type { Route } from '#server/requests/http.ts'

/** One business area of the store server: its tables, what a store starts with, and its routes. */
export interface Domain {
  tables?: string
  seeds?: StoreSeeds
  routes: Route[]
}
