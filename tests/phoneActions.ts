import type { Page } from 'playwright-core'
import { tapWithRetry, topPage } from './e2e.ts'

/**
 * Finds and taps things on the top page of a phone, as people do. A part of a button's name or of a text is enough, and the
 * first match counts.
 */
export const phoneActions = (page: Page) => {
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
    /** Taps a button, unless the reply to an earlier request has already opened a dialog over it. */
    tapUnlessCovered: (name: string) => button(name).tap({ timeout: 10_000 }).catch(() => {}),
    tickCheckbox,
    /** Finds a field by its label; `type` finds it by its placeholder. */
    field: (name: string) => screen.getByRole('textbox', { name }),
    type,
    /** Changes the year of a document's date by one, and returns the new date. */
    changeYear: async (key: 'ArrowDown' | 'ArrowUp') => {
      const date = button(/日期|时间/)
      await date.tap()
      const sheet = page.getByRole('dialog')
      await sheet.getByRole('button', { pressed: true }).first().press(key)
      await sheet.getByRole('button', { name: '确定' }).tap()
      await sheet.waitFor({ state: 'hidden' })
      return /\d{4}-\d\d-\d\d/.exec(await date.textContent() ?? '')?.[0] ?? ''
    },
    /** Waits for the question whether a document is really meant for a day far ahead. */
    expectDateQuestion: (day: string) => page.getByRole('dialog').getByText(`单据日期是${day.replaceAll('-', '-\u2060')}`).waitFor(),
    /** A row of a list that contains the text. */
    row: (text: string) => screen.locator('.entry', { hasText: text }),
    expectText: (text: string | RegExp) => screen.getByText(text).first().waitFor(),
    expectPage: (route: string) => page.locator(`${topPage}[data-route="pages/${route}"]`).waitFor(),
    /** Presses a button of the open dialog. */
    answerDialog,
    confirm: () => answerDialog('确定'),
    /** Signs in with a mobile number and a password, even if the sign-in page first offers several ways to sign in. */
    signIn: async (mobile: string, password: string) => {
      // Search by type, not by placeholder: if the phone remembers a password, the field shows dots instead of its placeholder.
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

/** `phoneActions`, and what people do in the form of a document. `chooseParty` and `pickGoods` need the billing page. */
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
