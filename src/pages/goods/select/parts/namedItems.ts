/*
 * Lets one list and form work for both units and brands. Each kind translates between the server's
 * field names and a common item with id, name and url, and brings its own requests, checks and
 * words. `read` supplies the items, `pick` puts the chosen one into storage under the kind's own
 * key, and `refusal` gives the reason against a typed item.
 */
import type { Brand } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import type { TextKind } from '#model/textLimits.ts'
import { unitTxt } from '#src/app/language.ts'
import { toEditRequest } from '#src/app/record.ts'
import { lengthRefusal } from '#src/app/textLimits.ts'
import { httpProduct } from '#src/datas/product.ts'
import { storage } from '#src/runtime/storage.ts'
import { isEmojiCharacter } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** A unit or a brand. */
export interface NamedItem {
  /** 0 = not saved yet. */
  id: number
  name: string
  /**
   * Units have no website, so theirs is empty.
   */
  url: string
}

/** How the lists of units and brands differ. */
export interface NamedItemKind {
  read: () => Promise<Reply<NamedItem[]>>
  pick: (chosen: NamedItem) => void
  /** Returns the id of a new item. */
  save: (typed: NamedItem, start: NamedItem) => Promise<Reply<number>>
  remove: (id: number) => Promise<Reply>
  /** Whether the list is grouped by first letters. */
  hasLetterGroups?: boolean
  translateName?: (name: string) => string
  /** Whether saved items can be edited. The form then also has a field for a website. */
  isEditable?: boolean
  /** Sets the maximum length of a name. */
  textKind: TextKind
  /** Why the entered item can't be saved. */
  refusal: (typed: NamedItem, others: readonly NamedItem[]) => string | undefined
  words: { add: string, edit?: string, hint: string, removeTitle?: string, remove: string, inUse: string }
}

const toNamedItems = async <T>(request: Promise<Reply<T[]>>, toItem: (row: T) => NamedItem): Promise<Reply<NamedItem[]>> => {
  // Everything but `Data` is passed on unchanged, so the caller still sees the server's result
  // code. A reply without `Data` stays without it instead of turning into an empty list.
  const { Data, ...reply } = await request
  return { ...reply, Data: Data?.map(toItem) }
}

/**
 * One of these anywhere in a unit's name is enough to refuse it. Hyphens and underscores aren't
 * among them.
 */
const punctuation = /[!#$&'()*,./:;<=>?@[\]^`{|}~！￥…（）—【】‘；：”“。，、？]/

export const unitKind: NamedItemKind = {
  read: () => toNamedItems(httpProduct.getUnits(), ({ UnitID: id, UnitName: name }) => ({ id, name, url: '' })),
  pick: ({ id: UnitID, name: UnitName }) => storage.set('unit', { UnitID, UnitName }),
  // Units can only be created, so the typed id is ignored and 0 is sent.
  save: ({ name: UnitName }) => httpProduct.createUnit({ UnitID: 0, GroupID: 0, StoreID: 0, UnitName, Code: '' }),
  remove: httpProduct.delUnit,
  hasLetterGroups: true,
  translateName: unitTxt,
  textKind: 'unitName',
  // A name also counts as a duplicate if it equals the translation of a stored unit, because that
  // is how the user sees it in the list.
  refusal: ({ name }, others) => {
    const typed = name.trim()
    if (!typed || punctuation.test(typed) || isEmojiCharacter(typed)) return txt('请输入正确的单位名称')
    return lengthRefusal(typed, 'unitName', { words: txt('单位名称不能超过{}位') })
      ?? (others.some(({ name: stored }) => [stored.trim(), unitTxt(stored)].includes(typed)) ? txt('列表中已存在该单位名称') : undefined)
  },
  words: txt({ add: '新增货品单位', hint: 'siml_请输单位名', remove: '确定删除？', inUse: '删除失败单位可能使用中' }),
}

/**
 * The reverse of the mapping in `brandKind.read`.
 */
const toBrand = ({ id: BrandID, name: BrandName, url: BrandUrl }: NamedItem): Brand => ({ BrandID, BrandName, BrandUrl })

export const brandKind: NamedItemKind = {
  read: () => toNamedItems(
    httpProduct.getProductBrandPage({ PageSize: 10_000, Page: 1, BrandID: 0, BrandName: '', BrandUrl: '' }),
    ({ BrandID: id, BrandName: name, BrandUrl: url }) => ({ id, name, url }),
  ),
  pick: chosen => storage.set('selectBrandItem', toBrand(chosen)),
  // An id of 0 creates the brand. Otherwise the edit request is built from the brand as loaded and
  // as typed.
  save: (typed, start) => typed.id
    ? httpProduct.updateProductBrand(toEditRequest({ loaded: toBrand(start), item: toBrand(typed) }))
    : httpProduct.creatProductBrand(toBrand(typed)),
  remove: httpProduct.delProductBrand,
  isEditable: true,
  textKind: 'brandName',
  refusal: ({ name }) => name ? undefined : txt('请输入品牌名称'),
  words: txt({ add: '添加品牌', edit: '编辑品牌', hint: '品牌名称，限制{}字', removeTitle: '提示', remove: '是否删除该品牌', inUse: '已发生业务数据，无法直接删除' }),
}
