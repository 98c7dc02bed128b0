import { expect, test } from 'vitest'
import type { CollectionOrder } from '#model/finance.ts'
import type { SalesOrderInfo, SalesOrderPage } from '#model/sales.ts'
import type { UserSalesStat } from '#model/stat.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { dayOf } from '#server/requests/fields.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

test(
  'a former employee who closes their account stays on the store\'s documents, by name only, until these are erased',
  async () => {
    const { api, db, StoreID, signIn, goods, customer, cash } = await startFilledTestStore()
    const Mobile = '13900000001'
    const UserID = addUser(db, {
      UserName: '小孙', Mobile, PasswordHash: await hashPassword('A'.repeat(32)),
      UserPic: '/a.png', WxAppOpenID: 'wx', WxNickName: '孙',
    })
    joinStore(db, StoreID, UserID, 2, new Date())
    const line = { ProductID: goods, Amount: 1, Price: 10, TotalPrice: 10, TotalPriceFinal: 10 }
    expect(await api('POST', '/salesorderinfo', {
      SalesOrder: { OperatorID: UserID, CustomerID: customer, TotalPriceFinal: 10 },
      SaleOrderProducts: [line],
    })).toMatchObject({ ret: 201 })
    expect(await api('POST', '/collectionorder', {
      OperatorID: UserID, CustomerID: customer, Pay: 5, SettleAccountID: cash,
    })).toMatchObject({ ret: 201 })

    const today = dayOf(new Date())
    const namesOf = async () => [
      (await api<SalesOrderInfo>('GET', '/salesorderinfo/1')).Data?.SalesOrder.OperatorName,
      (await api<SalesOrderPage>('POST', '/salesorder/statis/list/check', {
        Page: 1, PageSize: 9, StartDate: '2000-01-01', EndDate: today,
      })).Data?.SalesOrders[0]?.OperatorName,
      (await api<CollectionOrder>('GET', '/collectionorder/1')).Data?.OperatorName,
      (await api<UserSalesStat[]>('GET', `/stat/user/sales/2000-01-01/${today}`)).Data?.[0]?.UserName,
    ]
    const own = signIn(UserID, 0)
    db.run('delete from storeuser where UserID = ?', UserID)
    expect(await namesOf()).toEqual(Array.from({ length: 4 }, () => '小孙'))

    expect(await own('DELETE', `/user/account/cancellation/${'A'.repeat(32)}`)).toMatchObject({ ret: 200 })
    expect(await namesOf()).toEqual(Array.from({ length: 4 }, () => '小孙'))
    expect(db.get('select * from user where UserID = ?', UserID))
      .toMatchObject({ Mobile: '', PasswordHash: '', UserPic: '', WxAppOpenID: '', WxNickName: '' })
    expect(addUser(db, { UserName: '新人', Mobile })).toBeGreaterThan(UserID)

    createProof({ db }, '13800000001', 'account')
    expect(await api('DELETE', `/store/data/clear/${StoreID}`)).toMatchObject({ ret: 200 })
    expect(db.get('select 1 from user where UserID = ?', UserID)).toBeUndefined()
  },
)
