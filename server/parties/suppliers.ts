import { z } from 'zod'
import { walkInNames } from '#model/firstNames.ts'
import { folded } from '#model/folding.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { searched } from '#model/searched.ts'
import { WalkInSupplierID, type Supplier } from '#model/supplier.ts'
import { anyHolds } from '#server/data/search.ts'
import { addOpening, reopen } from '#server/ledger/opening.ts'
import { noteLinks } from '#server/parties/links.ts'
import { balance, clearBalances, codesOf, hasBusiness } from '#server/parties/parties.ts'
import { may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/answers.ts'
import { changeOf, edited, oldValues } from '#server/requests/edits.ts'
import { checkName, keepRecord } from '#server/requests/entries.ts'
import { int, money, paging, stamp, text, type FieldsOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { pageOf } from '#server/requests/paged.ts'

const columns = `supplier.*, ${balance('supplier', 'supplier')} as Payables`

/** The supplier of the counter: the same in every store, and never stored. */
const walkIn = (StoreID: number): Supplier => ({
  SupplierID: WalkInSupplierID, StoreID, GroupID: 0, SupplierName: walkInNames.supplier, Code: '',
  Linkman: '', Tel: '', Mobile: '', Address: '', Description: '', Created: '', Payables: 0, InitalPayables: 0,
})

export const supplierOf = (
  { db, StoreID }: Pick<Call, 'db' | 'StoreID'>,
  SupplierID: number,
  refuseGone: () => never = () => refuse('该供应商不存在或已被删除'),
): Supplier => SupplierID === WalkInSupplierID
  ? walkIn(StoreID)
  : db.get<Supplier>(`select ${columns} from supplier where StoreID = ? and SupplierID = ?`, StoreID, SupplierID) ?? refuseGone()

const matching = `StoreID = ?1
    and (?2 = '' or ${anyHolds(searched.supplier, '?2')})
    and (?3 <> 1 or ${balance('supplier', 'supplier')} <> 0)`

const record = z.object({
  SupplierName: text, Code: text, Linkman: text, Tel: text, Mobile: text, Address: text, Description: text, InitalPayables: money,
} satisfies FieldsOf<Supplier, 'SupplierID' | 'GroupID' | 'StoreID' | 'Created' | 'Payables'>)

const checked = (call: Call, SupplierID: number, fields: z.infer<typeof record>) => {
  const SupplierName = fields.SupplierName.trim() || refuse('请输入供应商名称')
  checkName(call, 'supplier', 'SupplierName', SupplierName, SupplierID)
  return { ...fields, SupplierName, ...codesOf(SupplierName, fields.Code) }
}

/** Whoever changes his number stays the supplier that stores know by the old one. */
export const keepKnown = ({ db, UserID }: Pick<Call, 'db' | 'UserID'>) => db.run(`
  update supplier set KnownUserID = UserID from user
  where user.UserID = ? and user.Mobile <> '' and KnownUserID = 0 and user.Mobile in (supplier.Mobile, supplier.Tel)`, UserID)

export const supplierRoutes = [
  get('/suppliers', ({ db, StoreID }) => done(db.all<Supplier>(
    `select ${columns} from supplier where StoreID = ? order by SupplierID desc`,
    StoreID,
  )), { right: [Right.seeSuppliers, Right.editGoods] }),

  post('/suppliers/page', z.object({
    ...paging, SupplierName: text, Payables: int, UpDown: int, Orderby: text, After: int,
  }), (call, asked) => {
    // Whom the store owes nothing tells no list to those who aren't shown debts.
    const seesDebts = may(call, Right.seeSuppliers)
    // The other way round than for customers: 1 ascends.
    const order = seesDebts && asked.Orderby === 'Payables' ? `Payables ${asked.UpDown === 1 ? 'asc' : 'desc'},` : ''
    return pageOf<Supplier>(call, {
      columns, from: 'supplier', order: `${order} SupplierID desc`,
      where: [
        [matching, call.StoreID, folded(asked.SupplierName), seesDebts && asked.Payables],
        asked.After !== 0 && ['SupplierID < ?', asked.After],
      ],
    }, asked)
  }, { right: [Right.seeSuppliers, Right.editGoods] }),

  get('/supplier/:supplier', call =>
    done(supplierOf(call, Number(call.params.supplier))), { right: [Right.seeSuppliers, Right.editGoods] }),

  post('/supplier', record.extend({ Payables: money }), (call, { Payables, ...body }) => {
    const before = reopen(call, 'supplier', Right.editSupplier)
    const SupplierID = keepRecord(call, 'supplier', { SupplierID: before }, {
      ...checked(call, before, body), InitalPayables: Payables, Created: stamp(call.now),
    })
    addOpening(call, 'supplier', SupplierID, Payables)
    noteLinks(call, 'CustomerStoreID', call.StoreID)
    return created(SupplierID)
  }, { right: [Right.editSupplier, Right.billPurchases] }),

  put('/supplier', record.extend({ SupplierID: int, Before: oldValues }), (call, { SupplierID, Before, ...sent }) => {
    const stored = supplierOf(call, SupplierID)
    const change = changeOf(sent.InitalPayables, Before?.InitalPayables)
    const supplier = { ...edited(sent, stored, Before), InitalPayables: cents(stored.InitalPayables + change) }
    // Another number is another person.
    const isOther = supplier.Mobile !== stored.Mobile || supplier.Tel !== stored.Tel
    const row = { ...checked(call, SupplierID, supplier), ...isOther && { KnownUserID: 0 } }
    if (!call.db.update('supplier', row, { SupplierID, StoreID: call.StoreID })) refuse('该供应商不存在或已被删除')
    addOpening(call, 'supplier', SupplierID, change)
    noteLinks(call, 'CustomerStoreID', call.StoreID)
    return saved()
  }, { right: Right.editSupplier }),

  del('/supplier/:supplier', call => {
    const { db, StoreID, params } = call
    const SupplierID = Number(params.supplier)
    if (hasBusiness(call, 'supplier', SupplierID)) refuse('已发生业务数据，无法直接删除', 205)
    clearBalances(call, 'supplier', SupplierID)
    db.run('update product set SupplierID = 0 where StoreID = ? and SupplierID = ?', StoreID, SupplierID)
    return db.run('delete from supplier where StoreID = ? and SupplierID = ?', StoreID, SupplierID) ? done() : refuse('该供应商不存在或已被删除')
  }, { right: Right.deleteSupplier }),
]
