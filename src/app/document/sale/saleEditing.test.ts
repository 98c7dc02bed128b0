import { expect, test, vi } from 'vitest'
import { withRate } from '#src/app/document/amounts.ts'
import { applyTypedChange, toBillLines } from '#src/app/document/lines.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { setItems, takeSalePickerResults } from './saleEditing.ts'
import { createTestSaleView } from './saleView.fake.ts'
import { mergeSale, saleTerms, saleToSend, type SaleView } from './saleView.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: vi.fn() }))
// Every customer has a quote of 19 for product 1.
vi.mock('./customerQuotes.ts', () => ({ readCustomerQuotes: async () => [{ ProductID: 1, RetailPrice: 0, WholesalePrice: 19, Desc: '' }] }))
stubLocalStorage()
storage.set('isMaster', true)

const own: ChosenCustomer = { CustomerID: 5, Name: '甲', CustomerType: 0 }
const another: ChosenCustomer = { CustomerID: 6, Name: '乙', CustomerType: 0 }
const goods = (ProductID: number) => ({
  ProductID, ProductName: '茶壶', ProductPic: '', UnitID: 0,
  PurchaseCost: 9, RetailPrice: 25, WholesalePrice: 25, AgentPrice: 25, MinStock: 0, Amount: 9, Desc: '',
})

/** A saved sale of two teapots at an agreed price of 20, and a gift. After 10 % discount 36 are due; 30 are paid. */
const sold = () => createTestSaleView(own, { TotalPrice: 40, TotalPriceFinal: 36, Pay: 30 }, [
  { ProductID: 1, Amount: 2, Price: 20, TotalPrice: 40, Desc: '蓝色' }, { ProductID: 2, Price: 0, TotalPrice: 0 },
], [goods(1), goods(2)])

const choose = (customer: ChosenCustomer, source: 'customer' | 'goods' = 'customer') => async (sale: SaleView) => {
  storage.set('billingSource', source)
  storage.set('guestInfo', customer)
  takeSalePickerResults(sale, true)
  await new Promise(setImmediate)
}
const recount = (sale: SaleView) =>
  setItems(sale, sale.saleShipment.items.map((line, index) => index ? line : applyTypedChange(line, { count: 3 })))
const reprice = (sale: SaleView) =>
  setItems(sale, sale.saleShipment.items.map((line, index) => index ? line : applyTypedChange(line, { price: 20 })))
const add = (sale: SaleView) => {
  storage.set('shoppingArr', [...sale.saleShipment.items, ...toBillLines([{ ...goods(3), BarCode: '', Spec: '', count: 1, price: 25 }])])
  takeSalePickerResults(sale, true)
}
const discount = (sale: SaleView) => { sale.saleShipment = withRate(sale.saleShipment, 50, saleTerms(sale)) }

test.each<[string, ((sale: SaleView) => unknown)[], { prices: number[], due: number, paid: number }]>([
  ['has the quotes of another customer once they are chosen, and its gift gets a price', [choose(another)],
    { prices: [19, 25], due: 63, paid: 30 }],
  ['has its agreed prices and its payment again once it gets its own customer back', [choose(another), choose(own)],
    { prices: [20, 0], due: 36, paid: 30 }],
  ['stays as it is if its own customer is chosen again', [choose(own)],
    { prices: [20, 0], due: 36, paid: 30 }],
  ['keeps an edited quantity when it gets its own customer back', [choose(another), recount, discount, choose(own)],
    { prices: [20, 0], due: 54, paid: 30 }],
  ['no longer has a discount if a product was added before it gets its own customer back', [choose(another), add, choose(own)],
    { prices: [20, 0, 25], due: 65, paid: 30 }],
])('a saved sale %s', async (_, steps, expected) => {
  const sale = sold()
  for (const step of steps) await step(sale)
  const { items, amountReceivable: due, realIncome: paid } = sale.saleShipment
  expect({ prices: items.map(line => line.price), due, paid }).toEqual(expected)
  if (expected.prices[0] === 20) expect(items[0]?.Description).toBe('蓝色')
})

test.each<[string, ((sale: SaleView) => unknown)[], boolean]>([
  ['not manual if only quantities and products were changed', [recount, add], false],
  ['manual if the user entered it', [reprice], true],
  ['not manual if another customer was chosen after entering it', [reprice, choose(another)], false],
  ['manual if it was entered after another customer was chosen', [choose(another), reprice], true],
  ['manual if another customer was created after entering it', [reprice, choose(another, 'goods')], true],
  ['manual if the sale keeps it for a newly created customer', [choose(another, 'goods')], true],
  ['not manual if the sale has got its own customer back', [choose(another), reprice, choose(own)], false],
])('an edited sale tells the server that the price in its first line was %s', async (_, steps, isTyped) => {
  const sale = sold()
  for (const step of steps) await step(sale)
  expect(saleToSend(sale).SaleOrderProducts.map(line => line.IsTyped))
    .toEqual([isTyped, ...sale.saleShipment.items.slice(1).map(() => false)])
  // A colleague has changed the price of the saved sale meanwhile.
  const merged = mergeSale(createTestSaleView(own, {}, [{ ProductID: 1, Price: 25 }]), { loaded: sold(), typed: sale })
  expect(saleToSend(merged).SaleOrderProducts[0]?.IsTyped).toBe(isTyped)
})
