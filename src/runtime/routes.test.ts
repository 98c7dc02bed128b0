import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { routes } from './routes.ts'

test('the page file of each route exists', () => {
  const pages = Object.entries(routes).filter(([, route]) => !route?.redirect && !route?.isEmpty).map(([path]) => path)
  expect(pages.filter(path => !existsSync(`src/${path}.vue`))).toEqual([])
})
