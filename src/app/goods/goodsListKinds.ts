import type { Product, ProductPage, ProductPageQuery } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { isStockOutOfRange } from '#src/app/goods/goods.ts'
import { bracketTxt, fillTxt, quantityTxt, textOverflow, translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { storage } from '#src/runtime/storage.ts'
import { multiplication } from '#src/utils/compute.ts'
import { changeTwoDecimal, formatNumber, formatNumToUnit, groupDigits, twoDecimal, weightToUnit, roundLargeSum } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** A label with its value in the row of a product, such as 库存 12瓶. */
export interface GoodsFact {
  text: string
  figure?: string
  kind?: 'price' | 'stock' | 'over'
  /** Shown after the figure. */
  aside?: string
}

export type Totals = ProductPage['Stat'] & { count: number }

/** How the lists of products differ from each other. */
export interface GoodsListKind {
  hint: string
  /** The list that a link opens. It always shows pictures, and has no button to share a product. */
  isLinked?: true
  empty?: string
  /** How many characters of a name are shown. */
  nameLength?: number
  /** The choices of the sort menu. `down` and `up` are the server's codes for the two directions. */
  sorts: readonly { value: number, text: string, down: number, up: number, oneWay?: boolean }[]
  /** The filters that follow from the settings of this phone. */
  selection: () => Pick<ProductPageQuery, 'Zero' | 'ProductStatus'>
  /** Reads the value of the stock, if it isn't the total that comes with the rows. */
  fetchWorth?: (Name: string) => Promise<Reply<Pick<Totals, 'TotalCost'>>>
  summary: (totals: Totals) => string
  /** What each row shows, line by line. Some values need a right. */
  facts: () => (goods: Product, unitName: string) => GoodsFact[][]
}

const isSettingOn = (key: 'hideStock' | 'zeroStock' | 'hidePrice' | 'showProductStatus') => storage.get(key) === true
const priceFact = (text: string, value: number): GoodsFact => ({ text, figure: `￥${formatNumToUnit(value)}` })

const stockFact = (goods: Product, unitName: string, isStockValueShown: boolean): GoodsFact => goods.IsZeroStock
  ? { text: translateTxt('零库存') }
  : {
      text: translateTxt('库存'),
      figure: quantityTxt(weightToUnit(goods.Amount), unitName),
      kind: isStockOutOfRange(goods) ? 'over' : 'stock',
      aside: isStockValueShown ? `(￥${formatNumToUnit(multiplication(goods.Amount, goods.UnitCost))})` : undefined,
    }

/** The store's own list of products. */
export const catalogueListKind: GoodsListKind = {
  hint: txt('名称/条形码/编号/规格/关键字'),
  sorts: txt([
    { value: 1, text: '默认', down: 5, up: 5, oneWay: true },
    { value: 2, text: '名称', down: 3, up: 4 },
    { value: 6, text: '编号', down: 14, up: 13 },
    { value: 4, text: '类别', down: 9, up: 8 },
    { value: 5, text: '库存', down: 1, up: 2 },
  ]),
  selection: () => ({ Zero: (isSettingOn('hideStock') ? 2 : 0) + (isSettingOn('zeroStock') ? 1 : 0), ProductStatus: isSettingOn('showProductStatus') ? -1 : 1 }),
  summary: ({ count, StockAmount, TotalCost }) => {
    const isKeptOnly = isSettingOn('zeroStock') && !isSettingOn('hideStock')
    const text = fillTxt(isKeptOnly ? '共{} 种非零库存货品' : '共{} 种货品', count)
    return may() ? bracketTxt(text, fillTxt('总库存{} {}', weightToUnit(StockAmount), `￥${formatNumToUnit(TotalCost)}`)) : text
  },
  facts: () => {
    const [isStockValueShown, isWholesaleShown, isPurchaseShown] = [
      may(),
      may(Right.seeWholesalePrice),
      !isSettingOn('hidePrice') && may(Right.seePurchasePrice),
    ]
    return (goods, unitName) => [
      [
        { text: translateTxt('编号'), figure: textOverflow(goods.ProductNumber, 12) },
        { text: translateTxt('条形码'), figure: textOverflow(goods.BarCode, 10) || translateTxt('无') },
      ],
      [
        { ...priceFact(translateTxt('零'), goods.RetailPrice), kind: 'price' },
        ...isWholesaleShown ? [priceFact(translateTxt('批'), goods.WholesalePrice)] : [],
        ...isPurchaseShown && !goods.IsZeroStock ? [priceFact(translateTxt('采'), goods.PurchaseCost)] : [],
      ],
      [{ text: translateTxt('规格'), figure: textOverflow(goods.Spec, 10) }, stockFact(goods, unitName, isStockValueShown)],
    ]
  },
}

/** The list of products that a link opens. It shows less than the store's own list, but large amounts in full, not as 150.00万. */
export const linkedListKind: GoodsListKind = {
  hint: txt('输入货品名称/条形码查找'),
  isLinked: true,
  empty: txt('无货品记录'),
  nameLength: Infinity,
  sorts: [],
  selection: () => ({ Zero: isSettingOn('hideStock') ? 1 : 0, ProductStatus: '' }),
  fetchWorth: Name => httpProduct.postProductDataSummarizingGet({ Warning: 0, Name, Zero: isSettingOn('hideStock') ? 1 : 0 }),
  summary: ({ count, TotalCost }) => fillTxt('共{} 种货品', count) + (may() ? `(${changeTwoDecimal(roundLargeSum(TotalCost))})` : ''),
  facts: () => {
    const [isStockValueShown, isPurchaseShown] = [may(), may() && !isSettingOn('hidePrice')]
    const price = (text: string, value: number): GoodsFact => ({ text, figure: `￥${groupDigits(twoDecimal(value))}` })
    return (goods, unitName) => [
      [price(translateTxt('批'), goods.WholesalePrice), ...isPurchaseShown ? [price(translateTxt('进'), goods.PurchaseCost)] : []],
      [{ ...price(translateTxt('零'), goods.RetailPrice), kind: 'price' }, {
        text: translateTxt('库存'),
        figure: formatNumber(goods.Amount) + (unitName && `(${unitName})`),
        kind: isStockOutOfRange(goods) && goods.MinStock !== 0 ? 'over' : 'stock',
        aside: isStockValueShown ? `(￥${changeTwoDecimal(roundLargeSum(multiplication(goods.Amount, goods.UnitCost)))})` : undefined,
      }],
    ]
  },
}
