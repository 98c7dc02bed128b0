import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { maxFileSize, maxPictureBytesPerDay } from '#server/requests/limits.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startTestStore } from '#server/testing/testStore.ts'
import { detectFormat } from '#server/uploads/pictureFormats.ts'
import { deleteUnusedPictures } from '#server/uploads/unusedPictures.ts'

/** A slow disk: a phone may disconnect while the server waits for it. */
vi.mock('node:fs/promises', async original => {
  const disk = await original<typeof import('node:fs/promises')>()
  return { ...disk, mkdir: async (...asked: Parameters<typeof disk.mkdir>) => sleep(10).then(() => disk.mkdir(...asked)) }
})

const uploads = mkdtempSync(join(tmpdir(), 'uploads-'))
const { app, db, owner, StoreID, api, signIn } = startTestStore({ uploads })
afterAll(async () => {
  await app.close()
  rmSync(uploads, { recursive: true })
})
const token = openSession(db, owner, StoreID)

const png = (width: number, height: number) => {
  const head = Buffer.from('89504e470d0a1a0a0000000d4948445200000000000000000802000000', 'hex')
  head.writeUInt32BE(width, 16)
  head.writeUInt32BE(height, 20)
  return Buffer.concat([head, Buffer.alloc(40)])
}

const form = (content: Buffer) => Buffer.concat([
  Buffer.from('--x\r\nContent-Disposition: form-data; name="file"; filename="../a.png"\r\nContent-Type: image/png\r\n\r\n'),
  content,
  Buffer.from('\r\n--x--\r\n'),
])
const headers = { 'content-type': 'multipart/form-data; boundary=x' }

const post = async (payload: Buffer): Promise<Reply<string>> =>
  (await app.inject({ method: 'POST', url: `/salesapi/api/upload/image/1/${token}`, payload, headers })).json()

const fileOf = (path = '') => join(uploads, path.slice('uploadfile/'.length))

test('an uploaded picture gets a new name; files that are no picture or have too many pixels are refused', async () => {
  const picture = png(800, 600)
  const { Data } = await post(form(picture))
  expect(Data).toMatch(/^uploadfile\/\d{6}\/[0-9a-f]{32}\.png$/)
  expect(readFileSync(fileOf(Data))).toEqual(picture)
  for (const wrong of [
    form(Buffer.from('<script>'.repeat(9))), form(Buffer.alloc(0)), form(picture).subarray(0, 150), Buffer.from('broken'),
  ]) {
    expect(await post(wrong)).toMatchObject({ ret: -1, Msg: '请选择图片文件' })
  }
  expect(await post(form(png(16_000, 16_000)))).toMatchObject({ ret: -1, Msg: '图片太大，请换一张小一点的' })
  expect(readdirSync(join(uploads, 'arriving'))).toEqual([])
})

test.each([
  ['jpg', 'ffd8ffe000080102030405 06ffe10004aabb ffc20011080258032003012200021101031101', 480_000],
  ['jpg', 'ffd8ffffe00004aabb ffffffc00011080258032003012200021101031101', 480_000],
  ['gif', '474946383961 2003 5802 000000 2c 00000000 01000100', 480_000],
  ['gif', '474946383961 0100 0100 800000 000000ffffff 21f9 0400000000 00 2c 02000100 1e035702', 480_000],
  ['webp', '524946460000000057454250565038580a00000000000000 1f0300 570200', 480_000],
  ['webp', '52494646000000005745425056503820000000000000009d012a 2003 5802', 480_000],
  ['webp', '5249464600000000574542505650384c000000002f 1fc39500', 480_000],
])('the number of pixels is read from a %s file that begins with %s', (ending, start, pixels) => {
  expect(detectFormat(Buffer.concat([Buffer.from(start.replaceAll(' ', ''), 'hex'), Buffer.alloc(40)]))).toEqual({ ending, pixels })
})

test.each(['00', '01', 'd0'])('a jpg is refused if a marker %s hides its real size', mark => {
  expect(detectFormat(Buffer.concat([
    Buffer.from(`ffd8ff${mark}ffc00011084e204e2003`, 'hex'),
    Buffer.alloc(65_462),
    Buffer.from('ffc0001108000100010300000000', 'hex'),
  ]))).toBeUndefined()
})

test('an upload counts towards the day\'s limit while it runs; if it breaks off, no file or logged error is left', async () => {
  await app.listen({ port: 0 })
  const address = app.server.address()
  const port = typeof address === 'object' && address ? address.port : 0
  const errors = vi.spyOn(app.log, 'error')
  const arriving = () => readdirSync(join(uploads, 'arriving')).length
  const begin = () => {
    const phone = connect(port)
    phone.write(`POST /salesapi/api/upload/image/1/${token} HTTP/1.1\r\nHost: x\r\n`
      + `Content-Type: ${headers['content-type']}\r\nContent-Length: ${maxFileSize}\r\n\r\n`)
    phone.write(form(png(8, 6)).subarray(0, 150))
    return phone
  }
  // This upload breaks off before the server begins to read the picture, and then doesn't count.
  begin().destroySoon()
  await sleep(100)
  const many = Math.floor(maxPictureBytesPerDay / maxFileSize)
  const phones = Array.from({ length: many }, begin)
  await expect.poll(arriving).toBe(many - 1)
  expect((await post(form(png(8, 6)))).ret).toBe(200)
  for (const phone of phones) phone.destroy()
  await expect.poll(arriving).toBe(0)
  expect((await post(form(png(8, 6)))).ret).toBe(200)
  expect(errors).not.toHaveBeenCalled()
})

test('a picture is deleted after a week without use, but not while a record, a copy or an open form uses it', async () => {
  const names = ['never saved', 'deleted', 'copied', 'in a notice', 'shown with goods', 'still open'] as const
  const paths = Object.fromEntries(await Promise.all(names.map(async name => [name, (await post(form(png(8, 6)))).Data ?? ''])))
  const findRemaining = () => names.filter(name => existsSync(fileOf(paths[name])))
  const runNightlyDeletion = async () => {
    await deleteUnusedPictures(db, uploads)
    db.run("update picture set Unnamed = ? where Unnamed <> ''", steadyTime(db, 7 * minutesPerDay))
  }
  const expense = (BillPic = '') => api<number>('POST', '/otherexpenditure', { Pay: 1, SettleAccountID: 1, BillPic })
  const [deleted, copied] = [await expense(paths.deleted), await expense(paths.copied)]
  await expense(paths.copied)
  await api('POST', '/product', { ProductName: '茶盘', Status: true, ImageList: paths['shown with goods'] })
  db.insert('storenotice', {
    StoreID, Title: '', Context: `<img src="https://shop.example/salesapi/${paths['in a notice']}">`, UserName: '', Created: '',
  })
  await runNightlyDeletion()
  expect(findRemaining()).toEqual(names)
  for (const { Data } of [deleted, copied]) await api('DELETE', `/otherexpenditure/${Data}`)
  // The refused form stays open with its picture, and can be sent again.
  expect((await api('POST', '/otherexpenditure', { Pay: 0, BillPic: paths['still open'] })).ret).toBeLessThan(0)
  await runNightlyDeletion()
  expect(findRemaining()).toEqual(names.filter(name => name !== 'never saved'))
  await runNightlyDeletion()
  expect(findRemaining()).toEqual(['copied', 'in a notice', 'shown with goods'])
})

test('a record is refused if its new picture was deleted in the meantime, but not if a picture that it already had is lost', async () => {
  const [goods, gone] = [{ ProductName: '茶托', Status: true, IsZeroStock: 1 }, `uploadfile/202405/${'0'.repeat(32)}.png`]
  const { Data: ProductID } = await api<number>('POST', '/product', goods)
  const line = { ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }
  const records: Record<string, (picture: string, ID?: number) => object> = {
    '/otherexpenditure': (BillPic, OrderID) => ({ OrderID, Pay: 1, SettleAccountID: 1, BillPic }),
    '/expenses/invoice': (Files, ID) => ({ ID, Price: 1, ExpensesInvoiceTypeID: 1, ClerkID: owner, PayeeAccountTypeID: 1, Files }),
    '/salesorderinfo': (SalesOrderImg, OrderID) => ({
      SalesOrder: { OrderID, CustomerID: 1, Pay: 1, TotalPriceFinal: 1, SettleAccountID: 1, SalesOrderImg },
      SaleOrderProducts: [line],
    }),
    '/product': (ImageList, ID) => ({ ...goods, ProductID: ID, ProductName: '茶盏', ImageList }),
    '/settleaccount': (QRCode, SettleAccountID) => ({ SettleAccountID, SettleAccountName: '工商银行', AccountTypeID: 3, QRCode }),
  }
  for (const [address, record] of Object.entries(records)) {
    const { Data: kept = '' } = await post(form(png(8, 6)))
    const refused = await api('POST', address, record(gone))
    const { Data: ID } = await api<number>('POST', address, record(kept))
    // The picture is lost, as after restoring a backup without its pictures.
    rmSync(fileOf(kept))
    db.run('delete from picture where Path = ?', kept)
    expect([refused, await api('PUT', address, record(gone, ID)), await api('PUT', address, record(kept, ID))], address)
      .toMatchObject([...Array(2).fill({ Msg: '上次添加的图片没有保留下来，请重新添加', LostPictures: [gone] }), { ret: 204 }])
  }
})

test('taking over another store\'s products copies each picture once, up to the day\'s limit', async () => {
  const { Data: path = '' } = await post(form(png(8, 6)))
  const goods: number[] = []
  for (const ProductName of ['茶杯', '茶壶']) {
    goods.push(Number((await api('POST', '/product', {
      ProductName, Status: true, ImageList: Array(50).fill(path).join(';'),
    })).Data))
  }
  const { Data: offer } = await api<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '春季', IsCopy: 1 },
    OfferProducts: goods.map(ProductID => ({ ProductID, ProductName: `茶${ProductID}`, OfferPrice: 9, Count: 1, Image: path })),
  })
  const takeOverProducts = async () => {
    const UserID = addUser(db, { UserName: '李四' })
    const store = createStore(db, UserID, { ShopName: '街角' })
    const { ret } = await signIn(UserID, store)('POST', `/generalize/offer/product/get/${offer?.ID}`, {})
    return { ret, copies: db.all<{ Path: string }>('select Path from picture where StoreID = ?', store).map(({ Path }) => Path) }
  }
  const taken = await takeOverProducts()
  expect(taken).toEqual({ ret: 201, copies: [expect.any(String)] })
  await expect.poll(() => readFileSync(fileOf(taken.copies[0]))).toEqual(png(8, 6))
  db.run('update picture set Size = ? where Path = ?', maxPictureBytesPerDay + 1, path)
  expect(await takeOverProducts()).toEqual({ ret: -1, copies: [] })
})

test('a store\'s pictures are deleted in the night after the store, but not those that another store\'s records use', async () => {
  // Earlier uploads no longer count towards the day's limit.
  db.run("update picture set Created = ''")
  const paths = [(await post(form(png(8, 6)))).Data, (await post(form(png(8, 6)))).Data]
  const UserID = addUser(db, { UserName: '王五' })
  const customer = signIn(UserID, createStore(db, UserID, { ShopName: '茶楼' }))
  expect((await customer('POST', '/product', { ProductName: '茶盘', Status: true, ImageList: paths[1] })).ret).toBe(201)
  createProof({ db }, '13800000001', 'account')
  expect((await api('DELETE', `/store/${StoreID}`)).ret).toBe(200)
  expect(paths.map(path => existsSync(fileOf(path)))).toEqual([true, true])
  await deleteUnusedPictures(db, uploads)
  expect(paths.map(path => existsSync(fileOf(path)))).toEqual([false, true])
})
