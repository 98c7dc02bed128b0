import type { Route } from '#server/requests/http.ts'

export interface Domain {
  tables?: string
  routes: Route[]
}
