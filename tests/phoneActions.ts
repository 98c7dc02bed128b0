import type { Page } from 'playwright-core'
import { tapWithRetry, topPage } from './e2e.ts'

/** What a person does on a phone. Buttons and texts are found by a part of what they say; the first one counts. */
export const phoneActions = (page: Page) => {
  /** The page on top. */
  const screen = page.locator(topPage)
  const button = (name: string | RegExp) => screen.getByRole('button', { name }).first()
  const tap = (name: string | RegExp) => tapWithRetry(button(name))
  const tickCheckbox = () => screen.getByRole('checkbox').check()
  const type = (placeholder: string, text: string) => screen.getByPlaceholder(placeholder, { exact: true }).fill(text)
  const answerDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).last().tap()
  return {
    page,
    screen,
    button,
    tap,
    tickCheckbox,
    /** A field by its label; `type` finds it by what it shows while it is empty. */
    field: (name: string) => screen.getByRole('textbox', { name }),
    type,
    /** Turns the year of a document's date by one, and answers what it shows then. */
    changeYear: async (key: 'ArrowDown' | 'ArrowUp') => {
      const date = button(/日期|时间/)
      await date.tap()
      const sheet = page.getByRole('dialog')
      await sheet.getByRole('button', { pressed: true }).first().press(key)
      await sheet.getByRole('button', { name: '确定' }).tap()
      await sheet.waitFor({ state: 'hidden' })
      return /\d{4}-\d\d-\d\d/.exec(await date.textContent() ?? '')?.[0] ?? ''
    },
    /** The question whether a document is meant for a day far ahead. */
    expectDateQuestion: (day: string) => page.getByRole('dialog').getByText(`单据日期是${day.replaceAll('-', '-\u2060')}`).waitFor(),
    /** A row of a list, by what it says. */
    row: (text: string) => screen.locator('.entry', { hasText: text }),
    expectText: (text: string | RegExp) => screen.getByText(text).first().waitFor(),
    expectPage: (route: string) => page.locator(`${topPage}[data-route="pages/${route}"]`).waitFor(),
    /** Answers the question that is open. */
    answerDialog,
    confirm: () => answerDialog('确定'),
    /** With a number and a password, also where the sign-in page first shows the ways in. */
    signIn: async (mobile: string, password: string) => {
      // It shows dots in place of its hint where the phone remembers one.
      const field = screen.locator('input[type=password]')
      await button(/^(立即登录|登录)$/).waitFor()
      if (!await field.isVisible()) await tap('立即登录')
      await type('请输入手机号', mobile)
      await field.fill(password)
      await tickCheckbox()
      await tap(/^登录$/)
    },
  }
}

/** The same where documents are entered. */
export const documentActions = (page: Page) => {
  const actions = phoneActions(page)
  const { tap, row, expectPage } = actions
  return {
    ...actions,
    chooseParty: async (name: string) => {
      await tap(/^(客户|供应商)/)
      await row(name).getByRole('button').first().tap()
      await expectPage('index/billing/billing')
    },
    pickGoods: async (name: string, count: string) => {
      await tap('选择货品')
      await row(name).getByRole('button', { name: '增加' }).tap()
      await row(name).getByRole('textbox', { name: '数量' }).fill(count)
      await tap('选好了')
      await expectPage('index/billing/billing')
    },
    editLine: async (name: string, fieldName: string, text: string) => {
      await tap(new RegExp(`^${name}`))
      const editor = page.getByRole('dialog', { name })
      await editor.getByRole('textbox', { name: fieldName }).fill(text)
      await editor.getByRole('button', { name: '保存' }).tap()
    },
  }
}
