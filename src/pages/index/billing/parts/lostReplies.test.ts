/*
 * Saves bills from a simulated phone to a test store, to check that lost replies, corrections and
 * refusals leave the right documents behind. Each test opens a shop of its own, fills forms
 * through steps such as `chooseParty` and `pickGoods`, saves, and looks at the texts shown, the
 * form or the database. Dialogs, toasts and page hooks are mocked. The tests share module
 * variables and one fake clock, so those that need an answer from the user set it first, and those
 * that move the clock put it back.
 */
import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import type { Supplier } from '#model/supplier.ts'
import { setCurrentBalance, bookOpeningStock } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { createTestPhoneEnvironment } from '#server/testing/testPhone.ts'
import { dumpRecords } from '#server/testing/dumpRecords.ts'
import { withTypedMoney, withLines } from '#src/app/document/amounts.ts'
import { readAccounts, readWarehousesIfMissing, type StoreLists } from '#src/app/document/storeLists.ts'
import { requestTimeout } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'
import { updateServerTime } from '#src/utils/clock.ts'
import { formatTime } from '#src/utils/dates.ts'
import { clearForm, newBillingState, selectBillingKind } from './billingState.ts'
import { readMemberSetting } from './takePageResults.ts'
import { applyPageResults, type PageResults } from './applyPageResults.ts'
import { refreshStockAndReturnable } from './kinds/goodsAvailability.ts'
import { hasGoods, type BillingKind } from './kinds/kind.ts'
import { billingKinds } from './kinds/kinds.ts'
import { payment } from './kinds/payment.ts'
import { purchase } from './kinds/purchase.ts'
import { receipt } from './kinds/receipt.ts'
import { sale } from './kinds/sale.ts'
import { saleReturn } from './kinds/saleReturn.ts'
import { billTerms } from './kinds/terms.ts'
import { useSaving } from './saving.ts'
import { refreshRefusedForm } from './availability.ts'

// The clock stands still, so that both stores save the same times. It is morning, so that twenty minutes later is still the same day.
vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 10) })

/**
 * Calls of vi.mock are hoisted above the imports and these variables. The mocks may therefore use
 * them only inside functions that run later, once they have their values.
 */
const shownTexts: string[] = []
/**
 * The user's answer when asked which document the form holds: 'last' corrects the one already
 * sent, 'next' makes a new one, and undefined cancels the save.
 */
let chosenDocument: 'last' | 'next' | undefined
// No component is mounted here, so run the hooks immediately.
vi.mock('vue', async original => ({ ...await original<object>(), onMounted: (run: () => unknown) => run() }))
vi.mock('#src/runtime/pages.ts', async original => ({
  ...await original<object>(),
  usePage: () => ({ kept: new Map() }),
  usePageState: (initial: object) => reactive(initial),
}))
vi.mock('#src/runtime/toast.ts', () => ({ useToast: () => ({ show: async ({ text }: { text: string }) => { shownTexts.push(text) } }) }))
/** How many tasks are running that block taps. */
let busyCount = 0
/**
 * The count goes up before `work` starts, so even a request sent in its first synchronous part
 * counts as blocked. `finally` lowers it after a failure too, or later requests would wrongly pass
 * as blocked. A counter rather than a flag lets tasks overlap.
 */
const whileBusy = async (work: () => unknown) => {
  busyCount++
  try {
    return await work()
  } finally {
    busyCount--
  }
}
// `showModal` agrees at once, so no confirmation holds up a save. Both waiting functions count as
// blocking taps.
vi.mock('#src/runtime/dialogs.ts', () => ({
  showToast: () => {},
  showModal: async () => true,
  whileSaving: (work: () => unknown) => whileBusy(work),
  whileLoading: (_: string, work: () => unknown) => whileBusy(work),
}))
vi.mock('#src/app/textLimits.ts', () => ({ findRefusedField: () => undefined }))
vi.mock('#src/components/askIfCorrectingLastDocument.ts', () => ({ askIfCorrectingLastDocument: async () => chosenDocument }))

/** Starts a store with a phone on which documents are entered. */
const openTestShop = async () => {
  const store = await startFilledTestStore()
  const { api, customer, supplier, goods } = store
  const phone = createTestPhoneEnvironment(store)
  phone.activate()
  storage.set('isMaster', true)
  const shelf = Number((await api('POST', '/warehouse', { WarehouseName: '货架', Rank: 9, Status: 1 })).Data)
  const pot = Number((await api('POST', '/product', {
    ProductName: '茶壶', Amount: 100, UnitCost: 4, RetailPrice: 30, WholesalePrice: 25, Status: 1,
  })).Data)
  // The shelf gets 100 pieces of the same goods, so a document of 60 can move there in the
  // warehouse correction.
  bookOpeningStock(store.storeContext, goods, shelf, 100, 4)
  setCurrentBalance(store.storeContext, 'customer', customer, 0, 500)
  setCurrentBalance(store.storeContext, 'supplier', supplier, 0, 500)
  const otherCustomer = Number((await api('POST', '/customer', { Name: '李四', Receivables: 900 })).Data)
  const otherSupplier = Number((await api('POST', '/supplier', { SupplierName: '木器厂', Payables: 900 })).Data)
  const lists = reactive<StoreLists>({ accounts: [], operators: [], warehouses: [], labels: [] })
  await readAccounts(lists)
  await readWarehousesIfMissing(lists)
  const bill = reactive(newBillingState({}))
  // `billTerms` takes the member settings from the bill, so they are read before any document is
  // entered.
  await readMemberSetting(bill)
  const { save } = useSaving(bill, lists)
  return {
    ...store, phone, bill, pot, shelf, otherCustomer, otherSupplier,
    // Page results can set off requests. Waiting for these keeps the next step from working on a
    // form that is still changing.
    handOver: async (handed: PageResults) => {
      applyPageResults(bill, handed)
      await phone.waitUntilIdle()
    },
    save: async (kind: BillingKind) => {
      await save(kind, 'again')
      await phone.waitUntilIdle()
      // `splice(0)` empties the list while reading it, so each save returns only the texts shown
      // since the previous one, or '' if there were none.
      return shownTexts.splice(0).join()
    },
  }
}

type Shop = Awaited<ReturnType<typeof openTestShop>>
/**
 * A step is given its shop and kind only when it runs, so the same step can be repeated in both
 * shops and for several kinds.
 */
type Step = (shop: Shop, kind: BillingKind) => unknown

/** Chooses the party of a document. Like the pickers, it passes on data that was just read. */
const chooseParty = (
  customer: 'customer' | 'otherCustomer',
  supplier: 'supplier' | 'otherSupplier',
): Step => async (shop, kind) => shop.handOver(kind.hover === 1 || kind.hover === 3
  ? { supplier: (await shop.api<Supplier>('GET', `/supplier/${shop[supplier]}`)).Data }
  : { customer: (await shop.api<Customer>('GET', `/customer/${shop[customer]}`)).Data, wasChosen: true })

/**
 * Hands over a cart with one line at the retail price, such as 3 teapots at 30 each. If no product
 * comes back, `cart` is undefined.
 */
const pickGoods = (name: 'goods' | 'pot', count: number): Step => async shop => {
  const { Data } = await shop.api<Product>('GET', `/product/${shop[name]}`)
  await shop.handOver({ cart: Data && [{ ...Data, count, price: Data.RetailPrice }] })
}

/**
 * Writes into the form without recalculating anything. Corrections that affect amounts, such as
 * `paid` and `warehouse`, go through `withTypedMoney` or `withLines` instead.
 */
const changeForm = (change: object): Step => ({ bill }, kind) => { Object.assign(bill.forms[kind.form], change) }

/**
 * The party is chosen before the goods, so that the lines are added to a bill that already has its
 * customer or supplier. Kinds without goods get an amount of 400 instead.
 */
const enterDocument: Step = async (shop, kind) => {
  selectBillingKind(shop.bill, kind)
  await chooseParty('customer', 'supplier')(shop, kind)
  await (hasGoods(kind) ? pickGoods('goods', 60) : changeForm({ totalAmount: 400 }))(shop, kind)
  if (kind === purchase) await changeForm({ PurchaseExpressFeePrice: 8 })(shop, kind)
}

/**
 * What the user corrects before saving again. The quantity of 60 is more than half of the stock, and the amount of 400 more
 * than half of the debt, so that a second document would be refused.
 */
const corrections: Record<string, { of?: (kind: BillingKind) => boolean, step: Step }> = {
  nothing: { step: () => {} },
  party: { step: chooseParty('otherCustomer', 'otherSupplier') },
  account: { step: (shop, kind) => changeForm({ buttonAccount: shop.bank })(shop, kind) },
  remark: { step: changeForm({ Remarks: '改过' }) },
  freight: { of: kind => kind === purchase, step: changeForm({ PurchaseExpressFeePrice: 9 }) },
  amount: { of: kind => !hasGoods(kind), step: changeForm({ totalAmount: 450 }) },
  paid: {
    of: hasGoods,
    // `of` already keeps other kinds out. The check is repeated so that TypeScript narrows `kind`
    // to one that `billTerms` accepts.
    step: ({ bill }, kind) => {
      if (hasGoods(kind)) Object.assign(bill.forms[kind.form], withTypedMoney(bill.forms[kind.form], 20, billTerms(bill, kind)))
    },
  },
  quantity: { of: hasGoods, step: pickGoods('goods', 70) },
  'all goods': { of: hasGoods, step: pickGoods('pot', 3) },
  warehouse: {
    of: hasGoods,
    step: async (shop, kind) => {
      if (!hasGoods(kind)) return
      const form = shop.bill.forms[kind.form]
      // The lines are removed before the goods are picked again, so none from the old warehouse is
      // carried over to the shelf.
      Object.assign(form, withLines(form, [], billTerms(shop.bill, kind)), { WarehouseID: shop.shelf })
      await pickGoods('goods', 60)(shop, kind)
    },
  },
}

test.each([
  ['', false],
  [', even if the first attempt reaches the server late', true],
])('a document that is corrected and saved again after a lost reply is stored once, as corrected%s', async (_name, isLate) => {
  // Each step here is meant as a correction, even a change of party or of all goods, which could
  // also be the start of the next document.
  chosenDocument = 'last'
  // One shop loses replies and the other never does. Both get the same documents in the same
  // order, so their databases must stay equal after each case. Both phones run in one process,
  // hence the `activate` before each turn.
  const [lost, undisturbed] = [await openTestShop(), await openTestShop()]
  for (const [name, { of, step }] of Object.entries(corrections)) for (const kind of billingKinds) {
    if (of && !of(kind)) continue
    lost.phone.activate()
    await enterDocument(lost, kind)
    // The first attempt must end with the warning that the document may already be saved.
    // Otherwise the case would not test an unknown outcome.
    const fail = async () => expect(await lost.save(kind), kind.title).toContain('可能已保存')
    // With lost replies the server handles the request but the phone does not hear of it. With
    // held requests the server gets the first attempt only when `arrive` is called, after the
    // corrected one.
    const arrive = isLate ? await lost.phone.holdBackRequests(fail) : await lost.phone.runWithLostReplies(fail)
    await step(lost, kind)
    const answer = await lost.save(kind)
    const now = Date.now()
    // The late request arrives two timeouts after the corrected save and must not undo it. The
    // clock then returns to `now`, so the undisturbed shop saves the same times.
    vi.setSystemTime(now + 2 * requestTimeout)
    await arrive?.()
    vi.setSystemTime(now)
    undisturbed.phone.activate()
    await enterDocument(undisturbed, kind)
    await step(undisturbed, kind)
    await undisturbed.save(kind)
    const [actual, expected] = [dumpRecords(lost.db), dumpRecords(undisturbed.db)]
    // Collects the names of tables whose contents differ, so a failure points to the tables rather
    // than printing whole dumps.
    const differing = Object.keys(expected).filter(table => actual[table] !== expected[table])
    // Kind and correction are part of the compared object only to show in a failure which of the
    // many cases it was.
    expect({ kind: kind.title, name, answer, differing })
      .toEqual({ kind: kind.title, name, answer: expect.stringContaining('成功'), differing: [] })
  }
})

test('after a lost reply, other products are saved as a second document if the user says so; if they cancel, nothing is saved', async () => {
  const shop = await openTestShop()
  const countRows = (table: string) => shop.db.get<{ count: number }>(`select count(*) as count from ${table}`)?.count
  const loseReply = async (kind: BillingKind) => {
    await enterDocument(shop, kind)
    await shop.phone.runWithLostReplies(() => shop.save(kind), 'order')
  }
  chosenDocument = undefined
  await loseReply(sale)
  await chooseParty('otherCustomer', 'supplier')(shop, sale)
  // The first sale did reach the server, so there is one row. Cancelling shows no text and adds no
  // second row.
  expect([await shop.save(sale), countRows('salesorder')]).toEqual(['', 1])
  chosenDocument = 'next'
  // As a document of its own, the second sale needs another 60 pieces on top of the 60 already
  // sold, which the stock does not cover. The 40 picked next do fit.
  expect([await shop.save(sale), countRows('salesorder')]).toEqual([expect.stringContaining('库存数量不足'), 1])
  await pickGoods('goods', 40)(shop, sale)
  expect([await shop.save(sale), countRows('salesorder')]).toEqual(['保存单据成功', 2])

  // The user is also asked which document they mean if they emptied the form after the lost reply and filled it in again.
  await loseReply(receipt)
  clearForm(shop.bill, 'salePayment')
  changeForm({ totalAmount: 10 })(shop, receipt)
  // `chosenDocument` is still 'next', so the amount of 10 is stored beside the first receipt of
  // 400 instead of replacing it.
  expect([await shop.save(receipt), countRows('collectionorder')]).toEqual(['保存单据成功', 2])

  // The second purchase gets freight of its own.
  shop.bill.forms.purchaseShipment.PurchaseExpressFeePrice = 8
  await loseReply(purchase)
  expect(countRows('purchaseorder')).toBe(1)
  await pickGoods('pot', 1)(shop, purchase)
  // Two orders with two freight rows show that the second purchase does not take over the freight
  // record of the first.
  expect([await shop.save(purchase), countRows('purchaseorder'), countRows('purchaseexpressfee')]).toEqual(['保存单据成功', 2, 2])
})

// Each row gives a name, what happens before the clock moves on, and the minutes after the start
// that the saved sale must bear: 0 keeps the first attempt's time, 20 takes the time of the last
// save.
test.each([
  ['the time of the first attempt, if its reply was lost', async ({ phone, save }: Shop) => phone.runWithLostReplies(() => save(sale), 'order'), 0],
  ['the current time, if the server has refused the first attempt', async ({ api, customer, cash, goods, bill, save }: Shop) => {
    // Another sale takes 50 pieces at 0.2, 10 in all, so the 60 on the form are no longer in
    // stock. Lowered to 10 pieces, the form can be saved.
    const SalesOrder = { CustomerID: customer, SettleAccountID: cash, TotalPriceFinal: 10, Pay: 10 }
    await api('POST', '/salesorderinfo', { SalesOrder, SaleOrderProducts: [{ ProductID: goods, Price: 0.2, Amount: 50 }] })
    expect(await save(sale)).toContain('库存数量不足')
    Object.assign(bill.forms.saleShipment, withLines(
      bill.forms.saleShipment,
      bill.forms.saleShipment.items.map(line => ({ ...line, count: 10 })),
      billTerms(bill, sale),
    ))
  }, 20],
  ['the current time, if the phone has learned the server\'s time in between', async () => updateServerTime(
    Date.now() + 3_600_000,
    Date.now() + 3_600_000,
  ), 20],
])('a sale that is saved after 20 minutes has %s', async (_name, before, minutes) => {
  const shop = await openTestShop()
  await enterDocument(shop, sale)
  const start = Date.now()
  await before(shop)
  vi.setSystemTime(start + 20 * 60_000)
  expect(await shop.save(sale)).toBe('保存单据成功')
  // The newest order is read because one case stores another sale first.
  const { OrderDate } = shop.db.get<{ OrderDate: string }>('select OrderDate from salesorder order by OrderID desc') ?? {}
  // The clock is put back before the check, so a failed expectation cannot leave the later tests
  // with a shifted time.
  vi.setSystemTime(start)
  expect(OrderDate?.replace('T', ' ')).toBe(formatTime(start + minutes * 60_000))
})

test('taps are blocked during all requests that the phone sends before it saves a document', async () => {
  const shop = await openTestShop()
  storage.set('isMaster', false)
  // Keeps the `fetch` that is in force once the shop is open, so the stub can pass requests on and
  // be replaced by it afterwards.
  const ask = fetch
  for (const kind of [sale, receipt, payment, saleReturn]) {
    await enterDocument(shop, kind)
    const { RequestID } = shop.bill.forms[kind.form]
    const open: string[] = []
    vi.stubGlobal('fetch', (url: string, options: RequestInit) => {
      // A request counts as open if nothing blocks taps while the form still has the RequestID it
      // had before saving. Once the form gets another RequestID, further requests are not counted.
      if (!busyCount && shop.bill.forms[kind.form].RequestID === RequestID) open.push(url)
      return ask(url, options)
    })
    await shop.save(kind)
    vi.stubGlobal('fetch', ask)
    expect({ kind: kind.title, open }).toEqual({ kind: kind.title, open: [] })
  }
})

test('a return that takes back more points than the customer has is refused and lowered to these points, so the next press saves it', async () => {
  const shop = await openTestShop()
  const { api, bill, customer, cash, save } = shop
  selectBillingKind(bill, saleReturn)
  await chooseParty('customer', 'supplier')(shop, saleReturn)
  await pickGoods('pot', 20)(shop, saleReturn)
  const { Point } = bill.forms.saleReturn
  // GrantPoints is -900, which leaves the customer 100 points. This happens after the form was
  // filled, so the form still takes back more than that.
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: -1, GrantPoints: 100 - 1000 })
  // `Point` was copied before saving and shows the old value, while the last element is read after
  // the save has lowered it. The array is evaluated from left to right, so this order matters.
  expect([Point > 100, await save(saleReturn), bill.forms.saleReturn.Point]).toEqual([true, '扣回积分不能大于剩余积分', 100])
  expect(await save(saleReturn)).toBe('保存单据成功')
})

test('a return that may already be saved keeps its quantity limits if the server sends new ones; an emptied form gets none', async () => {
  const { api, bill, customer, cash, goods } = await openTestShop()
  const line = { ProductID: goods, Price: 10 }
  const SalesOrder = { CustomerID: customer, SettleAccountID: cash, OrderDate: '2026-07-10 10:00:00' }
  const SalesOrderID = Number((await api('POST', '/salesorderinfo', {
    SalesOrder: { ...SalesOrder, TotalPriceFinal: 30, Pay: 30 },
    SaleOrderProducts: [{ ...line, Amount: 3 }],
  })).Data)
  const { Data: sold } = await api<SalesOrderInfo>('GET', `/salesorderinfo/${SalesOrderID}`)
  Object.assign(bill.forms.saleReturn, { SalesOrderID, returnable: sold?.Returnable, isUnanswered: true })
  await api('POST', '/salesreturnorderinfo', {
    SalesOrder: { ...SalesOrder, SalesOrderID, TotalPriceFinal: 20, Pay: 20 },
    SaleOrderProducts: [{ ...line, Amount: 2 }],
  })
  // Of 3 pieces sold, 2 have since come back through another return, which leaves 1 on the server.
  // The form must still keep the limits it was given before that.
  await refreshRefusedForm(bill, saleReturn)
  expect(bill.forms.saleReturn.returnable).toEqual(sold?.Returnable)

  // The read is started but not awaited, so the form is emptied while the answer is still on its
  // way. The limits that arrive then must not end up in the empty form.
  const reading = refreshStockAndReturnable(bill, saleReturn)
  bill.forms.saleReturn.isUnanswered = false
  clearForm(bill, 'saleReturn')
  await reading
  expect(bill.forms.saleReturn.returnable).toBeUndefined()
})
