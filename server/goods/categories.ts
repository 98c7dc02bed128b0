import { z } from 'zod'
import { categoryLevels, type ProductType } from '#model/goods.ts'
import { initials } from '#server/data/initials.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { int, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'

const findCategories = ({ db, StoreID }: Call) => db.all<ProductType>('select * from producttype where StoreID = ? order by ProductTypeID', StoreID)

/**
 * The category and all its parents, the top one first. Refuses a category that is its own parent or grandparent, since its
 * path would never end.
 */
const findCategoryPath = (categories: ReadonlyMap<number, ProductType>, ProductTypeID: number): ProductType[] => {
  const path: ProductType[] = []
  for (let id = ProductTypeID; id;) {
    const category = categories.get(id) ?? refuse('该记录不存在或已被删除')
    if (path.includes(category)) refuse('不能选择类别的子类别作为上级类别')
    path.unshift(category)
    id = category.ParentID
  }
  return path
}

/** `Path` lists the parents of a category, so moving one also changes the paths of all below it. */
const updateCategoryPaths = (call: Call) => {
  const categories = new Map(findCategories(call).map(one => [one.ProductTypeID, one]))
  for (const { ProductTypeID, Path } of categories.values()) {
    const path = findCategoryPath(categories, ProductTypeID)
    if (path.length > categoryLevels) refuse('分类不能超过5级')
    const parentIDs = path.slice(0, -1).map(one => `${one.ProductTypeID},`).join('')
    if (Path !== (parentIDs && `,${parentIDs}`)) call.db.update('producttype', { Path: parentIDs && `,${parentIDs}` }, { ProductTypeID })
  }
}

const fields = z.object({ ProductTypeID: int, ProductTypeName: text, ParentID: int })

const prepareCategory = ({ db, StoreID }: Call, { ProductTypeID, ProductTypeName, ParentID }: z.infer<typeof fields>) => {
  const name = ProductTypeName.trim() || refuse('请输入正确的分类名称')
  if (db.get(
    'select 1 from producttype where StoreID = ? and ParentID = ? and ProductTypeName = ? and ProductTypeID <> ?',
    StoreID, ParentID, name, ProductTypeID,
  )) {
    refuse('同级别已存在同名称类别', -201)
  }
  return { ProductTypeName: name, ParentID, Initials: initials(name) }
}

export const categoryRoutes = [
  get('/producttypes', call => done(findCategories(call)), everyone),

  post('/producttype', fields, (call, body) => {
    const earlierID = earlierRecordID(call, 'producttype')
    const ProductTypeID = upsertRecord(call, 'producttype', { ProductTypeID: earlierID }, prepareCategory(call, { ...body, ProductTypeID: earlierID }))
    updateCategoryPaths(call)
    return created(ProductTypeID)
  }, everyone),

  put('/producttype', fields.extend({ Before: oldValues }), (call, { Before, ...sent }) => {
    const { ProductTypeID } = sent
    const stored = findCategories(call).find(one => one.ProductTypeID === ProductTypeID) ?? refuse('该记录不存在或已被删除')
    call.db.update('producttype', prepareCategory(call, mergeEdit(sent, stored, Before)), { ProductTypeID, StoreID: call.StoreID })
    updateCategoryPaths(call)
    return saved()
  }, everyone),

  del('/producttype/:category', ({ db, StoreID, params }) => {
    const id = Number(params.category)
    const used = db.get(`
      select 1 from product where StoreID = ?1 and ProductTypeID = ?2
      union all select 1 from producttype where StoreID = ?1 and ParentID = ?2`, StoreID, id)
    if (used) refuse('该类别下还有货品或子类别，不能删除', 205)
    return db.run('delete from producttype where StoreID = ? and ProductTypeID = ?', StoreID, id) ? done() : refuse('该记录不存在或已被删除')
  }, everyone),
]
