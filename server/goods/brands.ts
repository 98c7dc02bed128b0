import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import type { Brand } from '#model/goods.ts'
import { containsSql } from '#server/data/search.ts'
import { everyone } from '#server/requests/access.ts'
import { done, refuse } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { checkNameIsUnique, upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { int, paging, text } from '#server/requests/fields.ts'
import { del, post, put, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

const fields = z.object({ BrandID: int, BrandName: text, BrandUrl: text })

const prepareBrand = (call: Call, { BrandID, BrandName, BrandUrl }: z.infer<typeof fields>) => {
  const name = BrandName.trim() || refuse('请输入品牌名称')
  checkNameIsUnique(call, 'brand', 'BrandName', name, BrandID)
  return { BrandName: name, BrandUrl }
}

export const brandRoutes = [
  post('/product/brand/page', z.object({ ...paging, BrandName: text }), (call, asked) => pageReply<Brand>(call, {
    columns: 'BrandID, BrandName, BrandUrl',
    from: 'brand',
    where: [[`StoreID = ? and ${containsSql('BrandName')}`, call.StoreID, foldForSearch(asked.BrandName)]],
    order: 'BrandID desc',
  }, asked), everyone),

  post('/product/brand', fields, (call, body) => {
    const BrandID = earlierRecordID(call, 'brand')
    return done(upsertRecord(call, 'brand', { BrandID }, prepareBrand(call, { ...body, BrandID })))
  }, everyone),

  put('/product/brand', fields.extend({ Before: oldValues }), (call, { Before, ...sent }) => {
    const key = { BrandID: sent.BrandID, StoreID: call.StoreID }
    const stored = call.db.get<Brand>('select * from brand where BrandID = ? and StoreID = ?', key.BrandID, key.StoreID)
      ?? refuse('该记录不存在或已被删除')
    call.db.update('brand', prepareBrand(call, mergeEdit(sent, stored, Before)), key)
    return done()
  }, everyone),

  del('/product/brand/:brand', ({ db, StoreID, params }) => {
    const id = Number(params.brand)
    if (db.get('select 1 from product where StoreID = ? and BrandID = ?', StoreID, id)) refuse('已被货品使用，不能删除', 205)
    return db.run('delete from brand where StoreID = ? and BrandID = ?', StoreID, id) ? done() : refuse('该记录不存在或已被删除')
  }, everyone),
]
