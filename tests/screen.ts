import type { Page } from 'playwright-core'
import { top } from './road.ts'

/** The page on top, as a person uses it. */
export const screen = (page: Page) => {
  const onTop = page.locator(top)
  return {
    type: (placeholder: string, text: string) => onTop.getByPlaceholder(placeholder, { exact: true }).fill(text),
    button: (name: string) => onTop.getByRole('button', { name, exact: true }),
    tap: (name: string) => onTop.getByRole('button', { name, exact: true }).tap(),
    tick: () => onTop.getByRole('checkbox').check(),
    reads: (text: string) => onTop.getByText(text).waitFor(),
    route: (path: string) => page.locator(`${top}[data-route="${path}"]`).waitFor(),
  }
}
