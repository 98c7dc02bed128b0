/*
 * Describes a goods list as data: its search hint, its sort orders, the filter for its query, its
 * summary line and the facts in each row. `selection`, `summary` and `facts` read the switches in
 * storage and the user's rights when they are called, not when the module loads. `facts` goes one
 * step further and returns a function for the rows, which reuses what was read.
 */
import type { Product, ProductPage, ProductPageQuery } from '#model/goods.ts'
import { Right } from '#model/rights.ts'
import { isOutside } from '#src/app/goods.ts'
import { joinTxt, translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { storage } from '#src/runtime/storage.ts'
import { multiplication } from '#src/utils/compute.ts'
import { formatNumToUnit } from '#src/utils/numbers.ts'
import { textOverflow } from '#src/utils/texts.ts'
import { txt } from '#src/utils/written.ts'

/** What a row says of its goods. */
export interface GoodsFact {
  text: string
  figure?: string
  /**
   * In the catalogue, 'price' marks only the retail price, and 'over' marks the stock of goods for
   * which `isOutside` holds.
   */
  kind?: 'price' | 'over'
  /** After the figure. */
  aside?: string
}

export type Totals = ProductPage['Stat'] & { count: number }

/** What goods lists do differently. */
export interface GoodsListKind {
  hint: string
  /** What the list can be ordered by, with the codes of both ways. */
  sorts: readonly { value: number, text: string, down: number, up: number, oneWay?: boolean }[]
  /** What the switches of the phone leave in the list. */
  selection: () => Pick<ProductPageQuery, 'Zero' | 'ProductStatus'>
  summary: (totals: Totals) => string
  /** What the person is shown of any goods. */
  facts: () => (goods: Product, unitName: string) => GoodsFact[][]
}

/**
 * Only a stored `true` counts, so a switch that was never set is off.
 */
const isOn = (key: 'hideStock' | 'zeroStock' | 'hidePrice' | 'showProductStatus') => storage.get(key) === true
const price = (text: string, value: number): GoodsFact => ({ text, figure: `￥${formatNumToUnit(value)}` })

/**
 * Goods without stock tracking get a text without a figure. For others the worth is amount times
 * unit cost: 3 pieces at 2.5 are worth 7.5 before formatting.
 */
const stockOf = (goods: Product, unitName: string, isWorthShown: boolean): GoodsFact => goods.IsZeroStock ? { text: translateTxt('零库存') } : {
  text: translateTxt('库存'),
  figure: formatNumToUnit(goods.Amount) + unitName,
  kind: isOutside(goods) ? 'over' : undefined,
  aside: isWorthShown ? `(￥${formatNumToUnit(multiplication(goods.Amount, goods.UnitCost))})` : undefined,
}

/** The goods as those see them who keep them. */
export const catalogue: GoodsListKind = {
  hint: txt('名称/条形码/编号/规格/关键字'),
  sorts: txt([
    { value: 1, text: '默认', down: 5, up: 5, oneWay: true },
    { value: 2, text: '名称', down: 3, up: 4 },
    { value: 6, text: '编号', down: 14, up: 13 },
    { value: 4, text: '类别', down: 9, up: 8 },
    { value: 5, text: '库存', down: 1, up: 2 },
  ]),
  // Two switches share one number: `hideStock` adds 2 and `zeroStock` adds 1, so both together
  // give 3.
  selection: () => ({ Zero: (isOn('hideStock') ? 2 : 0) + (isOn('zeroStock') ? 1 : 0), ProductStatus: isOn('showProductStatus') ? -1 : 1 }),
  summary: ({ count, StockAmount, TotalCost }) => {
    // The wording for goods with stock is used only if `zeroStock` is on alone.
    const isKeptOnly = isOn('zeroStock') && !isOn('hideStock')
    const worth = may() ? `(${translateTxt('总库存')}${formatNumToUnit(StockAmount)} ￥${formatNumToUnit(TotalCost)})` : ''
    return joinTxt('共', count, isKeptOnly ? '种非零库存货品' : ' 种货品') + worth
  },
  facts: () => {
    // Read once for all rows. After a switch or a right changes, `facts` must be called again,
    // since the function returned earlier keeps the old values.
    const [isWorthShown, isWholesaleShown, isPurchaseShown] = [may(), may(Right.seeWholesalePrice), !isOn('hidePrice') && may(Right.seePurchasePrice)]
    return (goods, unitName) => [
      [
        { text: translateTxt('编号'), figure: textOverflow(goods.ProductNumber, 12) },
        { text: translateTxt('条形码'), figure: textOverflow(goods.BarCode, 10) || translateTxt('无') },
      ],
      [
        { ...price(translateTxt('零'), goods.RetailPrice), kind: 'price' },
        ...isWholesaleShown ? [price(translateTxt('批'), goods.WholesalePrice)] : [],
        ...isPurchaseShown && !goods.IsZeroStock ? [price(translateTxt('采'), goods.PurchaseCost)] : [],
      ],
      [{ text: translateTxt('规格'), figure: textOverflow(goods.Spec, 10) }, stockOf(goods, unitName, isWorthShown)],
    ]
  },
}
