import type { Route } from '#server/requests/http.ts'

/** One business area of the store server: its tables and its routes. */
export interface Domain {
  tables?: string
  routes: Route[]
}
