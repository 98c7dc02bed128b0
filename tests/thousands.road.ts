import { test } from 'vitest'
import type { Product } from '#model/goods.ts'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { hands } from './hands.ts'
import { startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)

const packs: Partial<Record<string, Partial<Record<string, string>>>> = { en_US: english, vi_VN: vietnamese }
const say = (Language: string) => (text: string) => packs[Language]?.[text] || text
const plain = (text: string) => text.replaceAll('\u00A0', ' ')

const saved = (ProductName: string) => {
  const { ProductID } = road.db.get<{ ProductID: number }>('select ProductID from product where ProductName = ?', ProductName) ?? {}
  return ProductID && store.ask<Product>('GET', `/product/${ProductID}`)
}

/** Typed into a price and into a quantity, and what is saved of them. */
type Case = [price: string, quantity: string, RetailPrice: number, Amount: number]
const alike: Case[] = [
  ['35,000', '2,375', 35_000, 2.375],
  ['0,125', '1,250', 0.125, 1.25],
  ['12,3456', '12,5', 12.3456, 12.5],
  ['1,250,000', '1.250.000', 1_250_000, 1_250_000],
  ['1.234,50', '1 250', 1234.5, 1250],
]
const withPoint: Case[] = [['35.000', '1.250', 35, 1.25]]

test.concurrent.for<[string, Case[], shown: string]>([
  ['zh_CN', [...alike, ...withPoint], '1250000'],
  ['en_US', [...alike, ...withPoint], '1 250 000'],
  ['vi_VN', [...alike, ['35.000', '1.250', 35_000, 1250], ['1.250.000', '0.125', 1_250_000, 0.125]], '1 250 000'],
])('in %s a figure stays as it is typed or pasted, and is read as people there mean it', { timeout: 120_000 }, async ([Language, cases, million], { expect }) => {
  const word = say(Language)
  const { page, screen, tap, type, at } = hands(await store.phone('/pages/index/index', { ...store.owner, Language }))
  const [price, stock] = [word('零售价'), word('库存')].map(name => screen.getByRole('textbox', { name, exact: true }))
  if (!price || !stock) throw new Error('no fields')
  const ways = { typed: (text: string) => page.keyboard.type(text), pasted: (text: string) => page.keyboard.insertText(text) }
  for (const [way, put] of Object.entries(ways)) {
    for (const [money, quantity, RetailPrice, Amount] of cases) {
      await at('index/index')
      await page.evaluate(() => { location.hash = '#/pages/goods/crud/add' })
      const ProductName = `${Language} ${way} ${money}`
      await type(word('最多30个字符'), ProductName)
      for (const [field, text] of [[price, money], [stock, quantity]] as const) {
        await field.focus()
        await put(text)
        expect(await field.inputValue()).toBe(text)
      }
      await price.focus()
      if (RetailPrice === 1_250_000) expect(plain(await stock.inputValue())).toBe(Amount === RetailPrice ? million : String(Amount))
      await tap(word('保存'))
      await expect.poll(() => saved(ProductName)).toMatchObject({ RetailPrice, Amount })
    }
  }
})
