import type { Page } from 'playwright-core'
import { press, top } from './road.ts'

/** What a person does on a phone. Buttons and texts are found by a part of what they say; the first one counts. */
export const hands = (page: Page) => {
  /** The page on top. */
  const screen = page.locator(top)
  const button = (name: string | RegExp) => screen.getByRole('button', { name }).first()
  const answer = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).last().tap()
  return {
    page,
    screen,
    button,
    tap: (name: string | RegExp) => press(button(name)),
    tick: () => screen.getByRole('checkbox').check(),
    /** A field by its label; `type` finds it by what it shows while it is empty. */
    field: (name: string) => screen.getByRole('textbox', { name }),
    type: (placeholder: string, text: string) => screen.getByPlaceholder(placeholder, { exact: true }).fill(text),
    reads: (text: string | RegExp) => screen.getByText(text).first().waitFor(),
    at: (route: string) => page.locator(`${top}[data-route="pages/${route}"]`).waitFor(),
    /** Answers the question that is open. */
    answer,
    confirm: () => answer('确定'),
  }
}
