import type { Db } from '#server/data/db.ts'
import { unixSeconds, stamp } from '#server/requests/fields.ts'

/** The app translates this text as a whole, so the language packs have all of it as one key. */
const welcome = '<p>欢迎使用Vantrel。三步就能开始：</p><p>1. 在“货品”里录入货品和价格；</p><p>2. 用“进货”登记到店的货品，库存随之增加；</p><p>3. 用“出货”开单收款，欠款、库存和利润自动算好。</p>'

const storeNotices = [
  [24, '月底盘点', '本月最后一天打烊后盘点，请当班同事留下来帮忙，约一小时。'],
  [9, '送货时间', '社区食堂和早餐店的货，请在早上七点半以前送到。'],
] as const

/** The store's notices are marked as read, so that none covers the home screen at the first visit. */
export const addNotices = (db: Db, StoreID: number, owner: number, now: Date) => {
  const ago = (days: number) => new Date(now.getTime() - days * 86_400_000)
  db.insert('notice', { Title: '欢迎使用Vantrel', Content: welcome, UserName: 'Vantrel', Created: unixSeconds(ago(30)) })
  for (const [days, Title, Context] of storeNotices) {
    const NoticeID = db.insert('storenotice', { StoreID, Title, Context, UserName: '刘敏', Created: stamp(ago(days)) })
    db.insert('storenoticeread', { StoreID, NoticeID, UserID: owner })
  }
}
