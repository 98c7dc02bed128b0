/*
 * Saves, lists, reads and deletes templates of sales, reservations and quotations, each kind in a
 * header table and a table of lines. The routes that save pass through `saveTemplate`, which
 * checks the version, writes the header and replaces the lines. Reading first looks up the header
 * in the caller's store, then joins the lines with the products as they are now. A sales template
 * also has a row of fees, which must be written and deleted together with its header.
 */
import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import type { OfferTemplate, OfferTemplateLine, ReserveTemplate, SalesTemplate, TemplateHeader, TemplateLine } from '#model/template.ts'
import { containsSql } from '#server/data/search.ts'
import { requireProductFieldsOfLine } from '#server/goods/goodsFields.ts'
import { availableStockSql } from '#server/goods/productSql.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { flag, ids, int, money, paging, quantity, unixSeconds, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'
import { extraFees, feeColumns } from '#server/sales/fields.ts'

/**
 * Templates of sales and reservations store products and quantities. Their prices are read when the template is used.
 * Templates of quotations store only prices.
 */
type TemplateTable = 'salesmodel' | 'ordermodel' | 'offermodel'

/**
 * The table of lines is named after its header table plus `product`, and queries below build its
 * name in the same way. In all three kinds its `SalesModelID` holds the header's ID. No foreign
 * key is declared, so whoever deletes a header has to delete its lines too.
 */
const createTablesSql = (table: TemplateTable, valueColumn: 'Count' | 'Offer' = 'Count') => `
  create table if not exists ${table} (
    ID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    ModelName text not null,
    Creater integer not null,
    CreatedDate integer not null,
    UpdateDate integer not null,
    Status integer not null,
    Version integer not null default 1
  );
  create index if not exists ${table}Store on ${table} (StoreID, ID);

  create table if not exists ${table}product (
    ID integer primary key autoincrement,
    StoreID integer not null,
    SalesModelID integer not null,
    ProductID integer not null,
    ${valueColumn} real not null,
    Desc text not null,
    Spec text not null default ''
  );
  create index if not exists ${table}productModel on ${table}product (StoreID, SalesModelID, ID);
  create index if not exists ${table}productProduct on ${table}product (StoreID, ProductID);`

/**
 * As `SalesModelID` is the primary key here, a sales template can have only one row of fees.
 */
export const goodsTables = `${createTablesSql('salesmodel')}${createTablesSql('ordermodel')}${createTablesSql('offermodel', 'Offer')}

  create table if not exists salesincomeexpendmodel (
    SalesModelID integer primary key,
    StoreID integer not null,
    IsArrival integer not null,
    ${feeColumns}
  );`

const header = z.object({ ID: int, Version: int, ModelName: text, Status: int })
/**
 * `ProductName` isn't stored with the line. It only goes to the product lookup, so that a refusal
 * can name the product.
 */
const line = z.object({ ID: int, ProductID: int, ProductName: text, Spec: text, Desc: text })
const lines = z.array(line.extend({ Count: quantity }))

/**
 * Looks for the ID within the caller's store, so a template of another store is refused just like
 * one that doesn't exist.
 */
const requireTemplate = ({ db, StoreID }: Call, table: TemplateTable, ID: number) =>
  db.get<Required<TemplateHeader>>(`select * from ${table} where StoreID = ? and ID = ?`, StoreID, ID) ?? refuse('该记录不存在或已被删除')

/** Creates a template, or changes one and replaces all its lines. Returns its id. */
const saveTemplate = (
  call: Call, table: TemplateTable, { ID: sentID, ...sent }: z.infer<typeof header>, goods: readonly z.infer<typeof line>[],
) => {
  const { db, StoreID, UserID: Creater, now } = call
  const ModelName = sent.ModelName.trim() || refuse('请输入模板名称')
  // Only a quotation template may be saved without lines, which empties it.
  if (!goods.length && table !== 'offermodel') refuse('请先选择货品')
  const UpdateDate = unixSeconds(now)
  // An ID of 0 stands for a new template. If `earlierRecordID` finds a record for this call, that
  // one is changed instead of adding another.
  const ID = sentID || earlierRecordID(call, table)
  if (ID) {
    const before = requireTemplate(call, table, ID)
    checkVersionIsCurrent(call, before, sent.Version)
    // Counts on from the stored version, not from the one sent: version 1 becomes 2, and a page
    // that still holds 1 is refused at its next save by the check above.
    upsertRecord(call, table, { ID }, { ModelName, Status: sent.Status, UpdateDate, Version: before.Version + 1 })
  }
  const SalesModelID = ID || upsertRecord(call, table, { ID }, {
    ModelName, Creater, CreatedDate: UpdateDate, UpdateDate, Status: sent.Status,
  })

  // Lines that existed before keep their ids, by which pages delete them.
  const earlierLineIDs = new Set(db.all<{ ID: number }>(
    `delete from ${table}product where StoreID = ? and SalesModelID = ? returning ID`,
    StoreID, SalesModelID,
  ).map(line => line.ID))
  // Reading sorts by line ID. So lines that keep their IDs come first, in their old order, and new
  // lines follow with higher IDs.
  for (const { ID: lineID, ProductName, ...line } of goods) {
    // A line stores its size only if it differs from the product's. Otherwise it shows the product's latest one.
    const { Spec } = requireProductFieldsOfLine(call, { ProductID: line.ProductID, ProductName })
    db.insert(`${table}product`, {
      ...line, Spec: line.Spec === Spec ? '' : line.Spec,
      ID: earlierLineIDs.delete(lineID) ? lineID : undefined, StoreID, SalesModelID,
    })
  }
  return SalesModelID
}

/**
 * Reverses what saving did with the size: an empty one gives way to the product's. Columns that
 * templates don't store, such as `Price`, are filled with 0. A line whose product has no row is
 * left out by the join, while a product without a unit stays, with an empty `unitName`. Quotation
 * templates can't be read here because their lines have no `Count`.
 */
const findTemplateLines = ({ db, StoreID }: Call, table: Exclude<TemplateTable, 'offermodel'>, ID: number) => db.all<TemplateLine>(`
  select line.ID, line.StoreID, SalesModelID, line.ProductID, Count, Desc, Desc as Description,
    0 as Price, 0 as CreatedDate, 0 as UpdateDate,
    ProductName, ProductPic, BarCode, coalesce(nullif(line.Spec, ''), product.Spec) as Spec,
    product.UnitID, coalesce(UnitName, '') as unitName, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, UnitCost,
    MinStock, MaxStock, IsZeroStock, product.Status, ${availableStockSql()} as Amount
  from ${table}product as line join product using (StoreID, ProductID)
    left join unit on unit.StoreID = line.StoreID and unit.UnitID = product.UnitID
  where line.StoreID = ? and SalesModelID = ? order by line.ID`, StoreID, ID)

/** All employees may use these routes, as the app's pages with templates need no right. */
const createCommonRoutes = (path: string, table: TemplateTable) => [
  post(`${path}/list`, z.object({ ...paging, ModelName: text, Start: int, End: int }), (call, asked) => pageReply<TemplateHeader>(call, {
    from: table,
    where: [
      ['StoreID = ?', call.StoreID],
      [containsSql('ModelName'), foldForSearch(asked.ModelName)],
      asked.Start > 0 && ['CreatedDate >= ?', asked.Start],
      asked.End > 0 && ['CreatedDate <= ?', asked.End],
    ],
    order: 'ID desc',
  }, asked), everyone),

  del(`${path}/:template`, ({ db, StoreID, params }) => {
    const ID = Number(params.template)
    // Nothing checks that the template exists, so deleting it a second time succeeds as well.
    db.run(`delete from ${table}product where StoreID = ? and SalesModelID = ?`, StoreID, ID)
    db.run(`delete from ${table} where StoreID = ? and ID = ?`, StoreID, ID)
    if (table === 'salesmodel') db.run('delete from salesincomeexpendmodel where StoreID = ? and SalesModelID = ?', StoreID, ID)
    return done()
  }, everyone),

  // Lines that are already deleted are no error: another user may have deleted them.
  del(`${path}/product/:template/:lineIds`, ({ db, StoreID, params }) => {
    // `json_each` turns one bound text such as `[5,6]` into rows, so the statement stays the same
    // for any number of IDs. The conditions on store and template keep lines of other templates
    // out of reach.
    db.run(`delete from ${table}product where StoreID = ? and SalesModelID = ? and ID in (select value from json_each(?))`,
      StoreID, Number(params.template), JSON.stringify(ids.parse(params.lineIds)))
    return done()
  }, everyone),
]

/** The app sends the template's id as the `ID` of each line, so the server ignores it. */
const quotation = z.object({
  OfferModel: header,
  OfferModelProductList: z.array(line.extend({ Offer: money }).transform(quoted => ({ ...quoted, ID: 0 }))),
})

/**
 * Serves both POST and PUT, as the header's ID decides whether a template is created or changed.
 * Since the schema sets each line's ID to 0, all lines get new IDs at every save.
 */
const saveQuotationTemplate = (call: Call, sent: z.infer<typeof quotation>) =>
  created(saveTemplate(call, 'offermodel', sent.OfferModel, sent.OfferModelProductList))

export const goodsTemplateRoutes = [
  ...createCommonRoutes('/model/sales', 'salesmodel'),
  ...createCommonRoutes('/model/order', 'ordermodel'),
  ...createCommonRoutes('/model/offer', 'offermodel'),

  post(
    '/model/sales',
    z.object({ SalesModel: header, SalesIncomeExpendModel: extraFees.extend({ IsArrival: flag }), SalesModelProductList: lines }),
    (call, sent) => {
      const { db, StoreID } = call
      const SalesModelID = saveTemplate(call, 'salesmodel', sent.SalesModel, sent.SalesModelProductList)
      // Saving again would violate the primary key if the old fees weren't deleted first. The ID
      // alone is enough here, because `saveTemplate` has already refused one that belongs to
      // another store. It also has to run first because a new template gets its ID there.
      db.run('delete from salesincomeexpendmodel where SalesModelID = ?', SalesModelID)
      db.insert('salesincomeexpendmodel', { ...sent.SalesIncomeExpendModel, SalesModelID, StoreID })
      return created(SalesModelID)
    },
    everyone,
  ),

  get('/model/sales/info/:template', call => {
    const SalesModel = requireTemplate(call, 'salesmodel', Number(call.params.template))
    // The fees' table has no ID, operator or dates of its own, so the query supplies them for the
    // reply's type. A template without a row of fees is refused like a missing one.
    const fees = call.db.get<SalesTemplate['SalesIncomeExpendModel']>(`
      select *, SalesModelID as ID, 0 as OperaterID, 0 as CreateDate, 0 as UpdateDate
      from salesincomeexpendmodel where StoreID = ? and SalesModelID = ?`, call.StoreID, SalesModel.ID)
    ?? refuse('该记录不存在或已被删除')
    return done<SalesTemplate>({
      SalesModel,
      SalesIncomeExpendModel: fees,
      SalesModelProductList: findTemplateLines(call, 'salesmodel', SalesModel.ID),
    })
  }, everyone),

  post('/model/order', z.object({ OrderModel: header, OrderModelProductList: lines }), (call, sent) =>
    created(saveTemplate(call, 'ordermodel', sent.OrderModel, sent.OrderModelProductList)), everyone),

  get('/model/order/info/:template', call => {
    const OrderModel = requireTemplate(call, 'ordermodel', Number(call.params.template))
    return done<ReserveTemplate>({ OrderModel, OrderModelProductList: findTemplateLines(call, 'ordermodel', OrderModel.ID) })
  }, everyone),

  post('/model/offer', quotation, saveQuotationTemplate, everyone),
  put('/model/offer', quotation, saveQuotationTemplate, everyone),

  get('/model/offer/info/:template', call => {
    const OfferModel = requireTemplate(call, 'offermodel', Number(call.params.template))
    // The offered price is also returned as `RetailPrice`, in place of the product's own retail
    // price, which isn't selected.
    return done<OfferTemplate>({ OfferModel, OfferModelProductList: call.db.all<OfferTemplateLine>(`
      select line.ID, line.StoreID, SalesModelID as OfferModelID, line.ProductID, Offer, Offer as RetailPrice, Desc,
        0 as CreatedDate, 0 as UpdateDate,
        ProductName, ProductPic, BarCode, product.Spec, UnitID
      from offermodelproduct as line join product using (StoreID, ProductID)
      where line.StoreID = ? and SalesModelID = ? order by line.ID`, call.StoreID, OfferModel.ID) })
  }, everyone),
]
