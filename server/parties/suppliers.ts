/*
 * Lists, reads, adds, changes and deletes a store's suppliers. The amount owed to a supplier isn't
 * in its row: `columns` computes it as `Payables`, and routes that change it go through
 * `addToBalance` or `clearPartyBalances`. Adding and changing take the same path:
 * `prepareSupplier` checks the name and builds the search codes, the row is written, the balance
 * is adjusted, and `saveStoreLinks` looks for stores that now have each other as supplier and
 * customer. That order matters, since the links are found by reading the supplier table.
 */
import { z } from 'zod'
import { walkInNames } from '#model/defaultNames.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { WalkInSupplierID, type Supplier } from '#model/supplier.ts'
import { anyContainsSql } from '#server/data/search.ts'
import { addToBalance, undoEarlierTryBalancesAndFindID } from '#server/ledger/typedBalances.ts'
import { saveStoreLinks } from '#server/parties/storeLinks.ts'
import { balanceSql, clearPartyBalances, buildSearchCodes, isPartyInUse } from '#server/parties/parties.ts'
import { may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { typedBalanceChange, mergeEdit, oldValues } from '#server/requests/edits.ts'
import { checkNameIsUnique, upsertRecord } from '#server/requests/submission.ts'
import { int, money, paging, stamp, text, type FieldsOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

/**
 * The table has no `Payables` column. The paged list sorts by this alias.
 */
const columns = `supplier.*, ${balanceSql('supplier', 'supplier')} as Payables`

/** The walk-in supplier is the same in every store, and isn't in any table. */
const walkInSupplier = (StoreID: number): Supplier => ({
  SupplierID: WalkInSupplierID, StoreID, GroupID: 0, SupplierName: walkInNames.supplier, Code: '',
  Linkman: '', Tel: '', Mobile: '', Address: '', Description: '', Created: '', Payables: 0, InitalPayables: 0,
})

/**
 * Checks for the walk-in supplier first, since a query would never find it. The condition on
 * `StoreID` makes another store's supplier look the same as a deleted one. `refuseGone` never
 * returns, so callers get a supplier or don't continue.
 */
export const requireSupplier = (
  { db, StoreID }: Pick<Call, 'db' | 'StoreID'>,
  SupplierID: number,
  refuseGone: () => never = () => refuse('该供应商不存在或已被删除'),
): Supplier => SupplierID === WalkInSupplierID
  ? walkInSupplier(StoreID)
  : db.get<Supplier>(`select ${columns} from supplier where StoreID = ? and SupplierID = ?`, StoreID, SupplierID) ?? refuseGone()

/**
 * Takes the store as ?1, the folded search text as ?2 and the debt filter as ?3. An empty text
 * matches every supplier. Only 1 filters by debt, and it keeps negative balances too; any other
 * value lets all through.
 */
const matchesFilterSql = `StoreID = ?1
    and (?2 = '' or ${anyContainsSql(searchColumns.supplier, '?2')})
    and (?3 <> 1 or ${balanceSql('supplier', 'supplier')} <> 0)`

/**
 * Shared by adding and changing, which extend it with their own fields. Zod drops keys that aren't
 * named, such as `KnownUserID`.
 */
const record = z.object({
  SupplierName: text, Code: text, Linkman: text, Tel: text, Mobile: text, Address: text, Description: text, InitalPayables: money,
} satisfies FieldsOf<Supplier, 'SupplierID' | 'GroupID' | 'StoreID' | 'Created' | 'Payables'>)

/**
 * The trimmed name and the built codes are spread last, so that they replace what was sent.
 * `SupplierID` goes to the name check because a supplier that is saved again already has its own
 * name in the table.
 */
const prepareSupplier = (call: Call, SupplierID: number, fields: z.infer<typeof record>) => {
  const SupplierName = fields.SupplierName.trim() || refuse('请输入供应商名称')
  checkNameIsUnique(call, 'supplier', 'SupplierName', SupplierName, SupplierID)
  return { ...fields, SupplierName, ...buildSearchCodes(SupplierName, fields.Code) }
}

/** Call this before a user's phone number changes: then stores that have them as a supplier still recognise them. */
export const linkSuppliersToUserByPhone = ({ db, UserID }: Pick<Call, 'db' | 'UserID'>) => db.run(`
  update supplier set KnownUserID = UserID from user
  where user.UserID = ? and user.Mobile <> '' and KnownUserID = 0 and user.Mobile in (supplier.Mobile, supplier.Tel)`, UserID)

export const supplierRoutes = [
  get('/suppliers', ({ db, StoreID }) => done(db.all<Supplier>(
    `select ${columns} from supplier where StoreID = ? order by SupplierID desc`,
    StoreID,
  )), { right: [Right.seeSuppliers, Right.editGoods], isSlowRead: true }),

  post('/suppliers/page', z.object({
    ...paging, SupplierName: text, Payables: int, UpDown: int, Orderby: text, After: int,
  }), (call, asked) => {
    // Without the right to see debts, the list can't be filtered or sorted by them either, since that would reveal them.
    const seesDebts = may(call, Right.seeSuppliers)
    // 1 sorts in ascending order, unlike in the list of customers.
    const order = seesDebts && asked.Orderby === 'Payables' ? `Payables ${asked.UpDown === 1 ? 'asc' : 'desc'},` : ''
    // `After` continues the list below the last id that was shown: 40 gives ids of 39 and less,
    // which fits the descending order. With 0 there is no such condition. Without the right to see
    // debts, ?3 is false and therefore doesn't filter.
    return pageReply<Supplier>(call, {
      columns, from: 'supplier', order: `${order} SupplierID desc`,
      where: [
        [matchesFilterSql, call.StoreID, foldForSearch(asked.SupplierName), seesDebts && asked.Payables],
        asked.After !== 0 && ['SupplierID < ?', asked.After],
      ],
    }, asked)
  }, { right: [Right.seeSuppliers, Right.editGoods] }),

  get('/supplier/:supplier', call =>
    done(requireSupplier(call, Number(call.params.supplier))), { right: [Right.seeSuppliers, Right.editGoods] }),

  post('/supplier', record.extend({ Payables: money }), (call, { Payables, ...body }) => {
    // Comes before `addToBalance`, so that a repeated request doesn't count the same debt twice.
    // The id also makes the name check and `upsertRecord` work on the supplier of the earlier try.
    const earlierID = undoEarlierTryBalancesAndFindID(call, 'supplier', Right.editSupplier)
    // The opening debt arrives as `Payables` and replaces any `InitalPayables` in the body, so the
    // row and the balance get the same amount.
    const SupplierID = upsertRecord(call, 'supplier', { SupplierID: earlierID }, {
      ...prepareSupplier(call, earlierID, body), InitalPayables: Payables, Created: stamp(call.now),
    })
    addToBalance(call, 'supplier', SupplierID, Payables)
    // Selects the customers in any store that stand for this store, since the new supplier may be
    // the missing half of such a pair.
    saveStoreLinks(call, 'CustomerStoreID', call.StoreID)
    return created(SupplierID)
  }, { right: [Right.editSupplier, Right.billPurchases] }),

  put('/supplier', record.extend({ SupplierID: int, Before: oldValues }), (call, { SupplierID, Before, ...sent }) => {
    const stored = requireSupplier(call, SupplierID)
    const change = cents(typedBalanceChange(sent.InitalPayables, Before?.InitalPayables))
    // Adds the change to what is stored now, instead of saving the sent amount: with 120 stored
    // and a change of 50, the row gets 170 and the balance 50 more. An amount that someone else
    // saved meanwhile isn't lost. The sum is parsed again because it can break a limit that both
    // parts keep.
    const supplier = { ...mergeEdit(sent, stored, Before), InitalPayables: money.parse(stored.InitalPayables + change) }
    // With another phone number, the supplier is another person: forget the previous person's user account.
    const isAnotherPerson = supplier.Mobile !== stored.Mobile || supplier.Tel !== stored.Tel
    // Codes are built from the merged fields, not from the sent ones. If neither number changed,
    // spreading `false` adds nothing and the stored `KnownUserID` stays.
    const row = { ...prepareSupplier(call, SupplierID, supplier), ...isAnotherPerson && { KnownUserID: 0 } }
    // The walk-in supplier passes `requireSupplier` but has no row, so it is refused here, before
    // any balance changes.
    if (!call.db.update('supplier', row, { SupplierID, StoreID: call.StoreID })) refuse('该供应商不存在或已被删除')
    addToBalance(call, 'supplier', SupplierID, change)
    saveStoreLinks(call, 'CustomerStoreID', call.StoreID)
    return saved()
  }, { right: Right.editSupplier }),

  del('/supplier/:supplier', call => {
    const { db, StoreID, params } = call
    const SupplierID = Number(params.supplier)
    // Must come first, as the steps below clear balances and change products.
    if (isPartyInUse(call, 'supplier', SupplierID)) refuse('已发生业务数据，无法直接删除', 205)
    clearPartyBalances(call, 'supplier', SupplierID)
    // Products stay, with 0 for no supplier, instead of pointing to a deleted row.
    db.run('update product set SupplierID = 0 where StoreID = ? and SupplierID = ?', StoreID, SupplierID)
    return db.run('delete from supplier where StoreID = ? and SupplierID = ?', StoreID, SupplierID) ? done() : refuse('该供应商不存在或已被删除')
  }, { right: Right.deleteSupplier }),
]
