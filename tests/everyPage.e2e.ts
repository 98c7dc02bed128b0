/*
 * Opens the app's pages on narrow screens in a real browser and measures whether their texts can
 * be read. The first test walks through the route table, at normal size and at 130 percent, and
 * gathers what the finders report into one list that must stay empty. The finders run inside the
 * browser and hand back plain sentences. The other tests poll until long names or a wide table
 * fit. They share one site and store, filled with long names before any test starts.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Supplier } from '#model/supplier.ts'
import { routes } from '#src/runtime/routes.ts'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { languageMap as uyghur } from '#src/static/lang/zh_UEY.ts'
import { addRecordsWithLongNames } from './recordsWithLongNames.ts'
import { startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite({}, { ShowShare: true })
const store = createTestStore(site)
const { cooler, customers } = await addRecordsWithLongNames(store)

/** Languages are listed by their own names, and the sample label is printed in Chinese. */
const untranslatedTexts = ['简体中文', '繁体中文', '名称：东北长粒香米', '价格：￥35.9']

/** Chinese texts in the database. Users entered them, so the app may show them untranslated. */
const findStoredTexts = () => {
  // The names of the tables come from the database itself, so a table that is added later is
  // searched too.
  const tables = site.db.all<{ name: string }>("select name from sqlite_master where type = 'table'")
  const values = tables.flatMap(({ name }) =>
    site.db.all<Record<string, unknown>>(`select * from "${name}"`).flatMap(row => Object.values(row)))
  return [...new Set(values.filter(value => typeof value === 'string').filter(value => /\p{Script=Han}/u.test(value)))]
}

/**
 * Finds content that is too wide, and Chinese texts that aren't in `allowedTexts`. Without `allowedTexts` the app is in
 * Chinese, so all texts are allowed.
 */
const findUnreadable = (page: Page, allowedTexts?: string[]) => page.locator(topPage).evaluate((screen, allowedTexts) => {
  // This callback is sent to the browser as source text and sees nothing of the module around it,
  // so `allowedTexts` has to be handed over as an argument.
  const faults: string[] = []
  // Allowed texts are cut out, and a Chinese character that remains counts. Longer ones must come
  // first: if '米' were removed from '大米饭' before the whole, '大' and '饭' would be left and
  // reported.
  const isChinese = (text: string) =>
    allowedTexts !== undefined && /\p{Script=Han}/u.test(allowedTexts.reduce((left, word) => left.replaceAll(word, ''), text))
  const texts = document.createTreeWalker(screen, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode.textContent?.trim()
    const around = texts.currentNode.parentElement
    // Parts marked as Chinese are exempt. A mark on the html element doesn't count, or it would
    // exempt the whole page.
    if (!text || !around || around.closest('[lang^="zh"]:not(html)')) continue
    if (isChinese(text)) faults.push(`Chinese: ${text}`)
    const range = document.createRange()
    range.selectNodeContents(texts.currentNode)
    const button = around.closest('button')?.getBoundingClientRect()
    const { left, right, width } = range.getBoundingClientRect()
    // Texts outside buttons aren't compared here. A width of 0 means that nothing is drawn, and
    // one pixel of tolerance absorbs rounding.
    if (
      around.clientWidth !== 1 && getComputedStyle(around).textOverflow !== 'ellipsis'
      && width && button && (left < button.left - 1 || right > button.right + 1)
    ) faults.push(`wider than its button: ${text}`)
  }
  // These attributes are no text nodes, so the walk above never meets them.
  for (const unseen of screen.querySelectorAll('[placeholder], [aria-label]')) {
    for (const name of ['placeholder', 'aria-label']) {
      const text = unseen.getAttribute(name) ?? ''
      if (isChinese(text)) faults.push(`Chinese: ${text}`)
    }
  }
  if (screen.scrollWidth > screen.clientWidth) faults.push('wider than the phone')
  for (const unseen of screen.querySelectorAll('.visually-hidden')) {
    if (unseen.clientHeight > 1) faults.push(`unseen, but takes room: ${unseen.textContent}`)
  }
  return faults
}, allowedTexts)

/** Finds amounts, dates and short words that are split across two lines, or cut off where nothing scrolls. */
const findTornTexts = (page: Page) => page.locator(topPage).evaluate(screen => {
  const faults: string[] = []
  const texts = document.createTreeWalker(screen, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  // Leaves the shared range on this piece of text. `isCut` measures that range, so this has to run
  // first. Each line of a wrapped text has its own top: 99.8 and 100.2 round to one line, 100 and
  // 120 make two.
  const countLines = (text: Node, start: number, length: number) => {
    range.setStart(text, start)
    range.setEnd(text, start + length)
    return new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size
  }
  // Climbs from the text to the screen itself. The first box that scrolls sideways ends the
  // search, because people can bring the rest into view there.
  const isCut = (around: Element) => {
    const { left, right, top, width } = range.getBoundingClientRect()
    for (let box: Element | null = around; width && box && box !== screen.parentElement; box = box.parentElement) {
      const { overflowX, display } = getComputedStyle(box)
      if (/auto|scroll/.test(overflowX)) return false
      const edge = box.getBoundingClientRect()
      // This is fine: a label that has no room may wrap into the hidden part of its box, and so vanish as a whole.
      if (overflowX === 'hidden' && top >= edge.bottom) return false
      // A card counts as an edge even if its overflow is visible. With display contents, an
      // element has no box to compare with.
      if (
        (overflowX !== 'visible' || box.matches('.card')) && display !== 'contents'
        && (left < edge.left - 1 || right > edge.right + 1)
      ) return true
    }
    return false
  }
  while (texts.nextNode()) {
    const { currentNode: text } = texts
    const around = text.parentElement
    if (!around || around.closest('.visually-hidden, svg, [lang^="zh"]:not(html)')) continue
    // Words of up to 9 letters must never be broken, however narrow their box is.
    for (const { 0: word, index } of text.textContent?.matchAll(/(?<![\p{L}\p{M}])[\p{Script=Latin}\p{M}]{2,9}(?![\p{L}\p{M}])/gu) ?? []) {
      if (countLines(text, index, word.length) > 1) faults.push(`torn: ${word}`)
      const [parentBox, { left, right }] = [around.getBoundingClientRect(), range.getBoundingClientRect()]
      const { display, overflowX } = getComputedStyle(around)
      // A block that doesn't clip lets a long word run out over its surroundings, which `isCut`
      // passes over because that box hides nothing.
      if (
        display === 'block' && overflowX === 'visible'
        && right > left && (left < parentBox.left - 1 || right > parentBox.right + 1)
      ) faults.push(`outside its place: ${word}`)
      if (around.clientWidth !== 1 && getComputedStyle(around).textOverflow !== 'ellipsis' && isCut(around)) faults.push(`cut: ${word}`)
    }
    // Matches dates such as 2024-05-15 and amounts such as ￥35.9 or 3.5万. Plain digits count from
    // five on: 12345 matches, but 1234 doesn't, because a group of at least four must follow the
    // first digit.
    for (const { 0: dateOrAmount, index } of text.textContent?.matchAll(/\d{4}-\d\d-\d\d|[￥¥]?-?\d+(?:\u00A0\d{3}|\.\d+|\d{4,})+[万亿]?/g) ?? []) {
      if (countLines(text, index, dateOrAmount.length) > 1) faults.push(`torn: ${dateOrAmount}`)
      if (isCut(around)) faults.push(`cut: ${dateOrAmount}`)
    }
  }
  for (const control of screen.querySelectorAll('.card :is(input, .button)')) {
    if (control.getBoundingClientRect().right > Number(control.closest('.card')?.getBoundingClientRect().right) + 1) {
      faults.push(`beyond its card: ${control.textContent || control.className}`)
    }
  }
  // A title that wraps can outgrow its bar: two lines of 24 pixels don't fit into 44.
  const title = screen.querySelector('h1')
  const bar = title?.parentElement
  if (title && bar && title.offsetHeight > bar.offsetHeight) faults.push(`higher than its bar: ${title.textContent}`)
  return faults
})

/** Applies the styles that are meant for iPhones only. */
const applyIPhoneStyles = (page: Page) => page.evaluate(() => {
  for (const sheet of document.styleSheets) {
    // The list is copied first, because each new rule goes in front of its model. In the live list
    // the same block would come up again without end.
    for (const [place, rule] of [...sheet.cssRules].entries()) {
      if (rule instanceof CSSSupportsRule && rule.conditionText.includes('-webkit-touch-callout')) {
        sheet.insertRule(rule.cssText.replace(/^[^{]+/, '@media all '), place)
      }
    }
  }
})

/** iPhones zoom into a field at each tap if its font is smaller than 16 px. */
const findZoomingFields = (page: Page) =>
  page.locator(`${topPage} :is(input:not([type=checkbox], [type=radio]), textarea, select)`).evaluateAll(fields => fields.flatMap(field => {
    // The computed size is in pixels whatever unit the styles use, so '15.6px' is read as 15.6 and
    // reported.
    const size = getComputedStyle(field).fontSize
    return parseFloat(size) < 16 ? `only ${size} high: ${field.ariaLabel ?? field.className}` : []
  }))

const setFontSize = (page: Page, fontSize: string) =>
  page.evaluate(fontSize => { document.documentElement.style.fontSize = fontSize }, fontSize)

/**
 * Taken from the route table, so a new page is tested without being listed here.
 */
const pages = Object.entries(routes).filter(([, route]) => !route?.isEmpty && !route?.redirect).map(([path]) => path)
/** These pages show most of their content only if the URL names a record. */
const recordPages = [
  'pages/share/shareSalesOrder?orderID=1',
  'pages/detail/sales/saleOrder/saleOrder?orderID=1',
  'pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=1',
  'pages/index/orderList/crud/orderInfo?id=1',
  'pages/index/orderList/crud/edit?id=1',
  `pages/index/guest/crud/detail?CustomerID=${customers[0]}`,
  `pages/goods/entryRecord/entryRecord?id=${cooler.ProductID}&ProductName=${cooler.ProductName}`,
]
/** The older browser draws pages differently, but in every language alike, so one language is enough there. */
const languages = Object.entries({
  en_US: english,
  ...process.env.CHROMIUM !== 'older' && { vi_VN: vietnamese, zh_UEY: uyghur, zh_CN: undefined },
})

test.concurrent.each(languages)('every page opens in %s, and no text is cut off or untranslated', async (Language, pack) => {
  // Texts that users entered may stay in Chinese. Those of the records that every store has from the start must be translated.
  const allowedTexts = pack && [...findStoredTexts().filter(word => !pack[word]), ...untranslatedTexts].sort((a, b) => b.length - a.length)
  const phone = await store.openPage(
    '/pages/index/index',
    { ...store.owner, Language },
    { reducedMotion: 'reduce', viewport: { width: 360, height: 740 } },
  )
  await phone.locator(topPage).waitFor()
  // Changes the style sheets that are loaded by now, so the app has to be on the screen first.
  // Later only the hash changes, which keeps the document and these styles.
  await applyIPhoneStyles(phone)
  // Without transitions, texts are never measured while the font size is still changing.
  await phone.addStyleTag({ content: '* { transition: none !important }' })
  const faults: string[] = []
  for (const path of [...pages, ...recordPages]) {
    await phone.evaluate(path => { location.hash = `#/${path}` }, path)
    // `data-route` is compared with the path without its query. A page that doesn't open is noted
    // and the walk goes on, so one run reports on all pages.
    await phone.locator(`${topPage}[data-route="${path.split('?')[0]}"]`).waitFor({ timeout: 5000 })
      .catch(() => { faults.push(`${path} did not open`) })
    await phone.waitForLoadState('networkidle')
    // Fields are checked at normal size only: one of 13 px would grow to 16.9 at 130% and pass.
    const pageFaults = [...await findUnreadable(phone, allowedTexts), ...await findZoomingFields(phone)]
    await setFontSize(phone, '130%')
    pageFaults.push(...await findUnreadable(phone, allowedTexts), ...await findTornTexts(phone))
    // The root element outlives the change of page, so the next page would otherwise begin
    // enlarged.
    await setFontSize(phone, '')
    // The set drops what was reported at both sizes.
    faults.push(...[...new Set(pageFaults)].map(fault => `${path}: ${fault}`))
  }
  expect(faults).toEqual([])
}, 600_000)

/** Whether the page shows this name, and its end is visible everywhere: the names of a company's branches differ only at the end. */
const isNameReadable = (page: Page, name: string) => page.locator(topPage).evaluate((screen, [first = '', last = '']) => {
  // Looks for the first 8 and the last 6 characters of the name. A text with the beginning raises
  // the first count, one with an uncut end the second, so a name whose end the app leaves out
  // makes them differ.
  const texts = document.createTreeWalker(screen, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  let [nameCount, readableCount] = [0, 0]
  while (texts.nextNode()) {
    const { currentNode: text } = texts
    if (text.textContent?.includes(first)) nameCount++
    const at = text.textContent?.indexOf(last) ?? -1
    if (at < 0) continue
    range.setStart(text, at)
    range.setEnd(text, at + last.length)
    const end = range.getBoundingClientRect()
    let isCut = false
    for (let box = text.parentElement; box && box !== screen; box = box.parentElement) {
      const [{ right, bottom }, { display, overflowX, webkitLineClamp }] = [box.getBoundingClientRect(), getComputedStyle(box)]
      if (display !== 'contents') {
        // A clipped line loses its end on the right, a text that is limited to some number of
        // lines loses it at the bottom.
        isCut ||= overflowX === 'hidden' && end.right > right + 1
          || webkitLineClamp !== 'none' && end.bottom > bottom + 1
      }
    }
    if (!isCut) readableCount++
  }
  // Before the records arrive there is no name at all. That must be false, so that the caller
  // polls again instead of passing at once.
  return nameCount > 0 && nameCount === readableCount
}, [name.slice(0, 8), name.slice(-6)])

test.each(['zh_CN', 'vi_VN'])('in %s, every page shows the end of long customer and supplier names, where the branches of a company differ', async Language => {
  // The customer goes to `openPage` along with the person, and the bill has to show the name
  // without anyone choosing it.
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${customers[0]}`)
  const [{ SupplierName }] = await store.callApi<[Supplier]>('GET', '/suppliers')
  const person = { ...store.owner, Language, guestInfo }
  const phone = await store.openPage(
    '/pages/index/billing/billing?saleButtonTag=3',
    person,
    { reducedMotion: 'reduce', viewport: { width: 360, height: 740 } },
  )
  await phone.locator(topPage).waitFor()
  await setFontSize(phone, '130%')
  await expect.poll(() => isNameReadable(phone, guestInfo.Name), { message: 'the bill' }).toBe(true)
  for (const [name, ...paths] of [
    [
      guestInfo.Name,
      'pages/index/billing/selectGuest/selectGuest', 'pages/index/guest/guest', 'pages/index/orderList/orderList', 'pages/detail/detail',
      `pages/goods/entryRecord/entryRecord?id=${cooler.ProductID}`, 'pages/personal/pages/personal/account/flow?id=1',
      `pages/index/guest/crud/checkAccount?CustomerID=${customers[0]}&CustomerName=${guestInfo.Name}`,
    ],
    [SupplierName, 'pages/index/billing/selectSupplier/selectSupplier', 'pages/index/supplier/supplier', 'pages/detail/detail?index=1'],
  ] as const) {
    for (const path of paths) {
      await phone.evaluate(path => { location.hash = `#/${path}` }, path)
      await phone.locator(`${topPage}[data-route="${path.split('?')[0]}"]`).waitFor()
      // The message names the page, because the loop ends at the first one that fails.
      await expect.poll(() => isNameReadable(phone, name), { message: path }).toBe(true)
    }
  }
})

test('the table of a report fits on a screen that is 320 pixels wide', async () => {
  const phone = await store.openPage(
    '/pages/report/pages/report/goodsCount/goodsCount',
    store.owner,
    { viewport: { width: 320, height: 568 } },
  )
  const table = phone.locator(topPage).getByRole('table').last()
  // An empty table would fit as well, so the long product name has to be there first.
  await table.getByText(cooler.ProductName.slice(0, 8)).first().waitFor()
  // Zero means that the element around the table has nothing to scroll sideways. Without such an
  // element the value is null, which never passes.
  await expect.poll(() => table.evaluate(({ parentElement: card }) => card && card.scrollWidth - card.clientWidth)).toBe(0)
})
