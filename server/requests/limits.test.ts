/*
 * Runs a test server with lowered limits and checks that each limit allows half of its value and
 * refuses twice its value. The table `isAllowedByLimit` has one function for each limit, and the
 * last test calls them one after another on the same server and database. Some calls go straight
 * into the app, while limits on connections, times and unread replies need real sockets from
 * `connectPhone`. Free disk space and password hashing are replaced by objects that the tests set
 * and read. Because all this state is shared, functions empty the tables that they count, use new
 * accounts or close their sockets. The tests in between check which connection, session or reply
 * gives way once a limit is reached.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { apiRoot } from '#server/serving/app.ts'
import { startTestStore } from '#server/testing/testStore.ts'

/** The server's limits, lowered so that tests reach them quickly. */
const limits = vi.hoisted((): Record<keyof typeof import('#server/requests/limits.ts'), number> => ({
  maxPublicBodySize: 400, maxStaffBodySize: 2000, maxFileSize: 4000, maxPixels: 1000, maxRecordsPerRequest: 10, maxValuesPerList: 20,
  maxValuesPerBody: 80, maxBodyDepth: 6,
  maxWaitingPublicRequests: 6, maxWaitingBytesPerUser: 10_000, maxUnreadReplyLength: 8000, maxConnectionsPerIP: 10, maxRequestTime: 200,
  maxIdleTime: 300, maxParallelHashes: 2,
  maxRecordBytesPerDay: 50_000, maxPictureBytesPerDay: 1e6, maxPortraitBytesPerDay: 1e5, minFreeDiskSpace: 1e6, maxRows: 4, maxForms: 2,
  maxChoices: 4, maxPhones: 10, maxReadLength: 200_000,
}))
// Vitest moves `vi.mock` above the imports, so the replacement must come from `vi.hoisted` to
// exist by then. The type of `limits` demands a number for each export of the real module: a new
// limit there needs an entry here and in `isAllowedByLimit`.
vi.mock('#server/requests/limits.ts', () => limits)

const disk = vi.hoisted(() => ({ free: 1e9 }))
// With a block size of 1, `disk.free` is a number of bytes. The other functions of `node:fs` stay
// real, since the uploads go to a real directory.
vi.mock('node:fs', async original => ({ ...await original<object>(), statfsSync: () => ({ bavail: disk.free, bsize: 1 }) }))

const hashes = vi.hoisted(() => ({ running: 0, most: 0 }))
vi.mock('node:crypto', async original => ({
  ...await original<object>(),
  // Does no hashing, but counts how many calls overlap. It must finish in a later timer: if it
  // called `done` at once, `running` would never get above 1 and the limit on parallel hashes
  // couldn't be seen.
  scrypt: (_digest: string, _salt: string, length: number, done: (error: null, hash: Buffer) => void) => {
    hashes.most = Math.max(hashes.most, ++hashes.running)
    setTimeout(() => {
      hashes.running--
      done(null, Buffer.alloc(length))
    })
  },
}))

const uploads = mkdtempSync(join(tmpdir(), 'limits-'))
/**
 * The promise of `sendSms` never settles, so a request that sends a text message waits for as long
 * as its connection lasts. Several tests use this to keep a connection busy.
 */
const { app, db, owner, StoreID, api, call, signIn, addEmployee } = startTestStore({ uploads, sendSms: () => new Promise(() => {}) })
const token = openSession(db, owner, StoreID)
// By default Node looks for slow requests only every 30 seconds.
Object.assign(app.server, { connectionsCheckingInterval: 20, headersTimeout: limits.maxRequestTime })
// Port 0 lets the system choose a free port, which `connectPhone` asks for. Node starts looking
// for slow requests when the server begins to listen, so the interval above must be set before.
await app.listen({ port: 0 })
const phones: Socket[] = []
afterAll(async () => {
  // Closing a server waits for its open connections, and some of these hold requests that never
  // get a reply. So the sockets go first.
  for (const phone of phones) phone.destroy()
  await app.close()
  rmSync(uploads, { recursive: true })
})

/** Opens a connection, and writes the text to it. */
const connectPhone = async (text = '') => {
  const address = app.server.address()
  const phone = connect(typeof address === 'object' && address ? address.port : 0, '127.0.0.1')
  phones.push(phone)
  await new Promise(resolve => { phone.on('connect', resolve) })
  // Without a listener for `error`, a connection that the server resets would end the test run.
  // Without `resume`, unread data would keep the socket from noticing that the other side has
  // closed it.
  phone.on('error', () => {}).resume().write(text)
  return phone
}

/**
 * The three codes are those of `done`, `created` and `saved` in `replies.ts`. A refusal has
 * another one, such as -1 or -400.
 */
const isDone = async (answer: Promise<{ ret: number }>) => [200, 201, 204].includes((await answer).ret)
/**
 * Starts all requests before it waits for the first reply, so that they are at the server
 * together. One refusal makes the result false.
 */
const isAllDone = async (count: number, request: (place: number) => Promise<{ ret: number }>) =>
  (await Promise.all(Array.from({ length: count }, (_, index) => isDone(request(index))))).every(Boolean)

/** Uploads a picture with this width in pixels and this file size in bytes. */
const uploadPicture = async (dots: number, size = 100, as = token) => {
  const head = Buffer.from('89504e470d0a1a0a0000000d4948445200000000000000010802000000', 'hex')
  head.writeUInt32BE(dots, 16)
  // The zeros after the header bring the file to exactly `size` bytes, so `size` must not be
  // smaller than the header. The boundaries around it come on top of that.
  const payload = Buffer.concat([
    Buffer.from('--x\r\nContent-Disposition: form-data; name="file"; filename="a.png"\r\n\r\n'),
    head,
    Buffer.alloc(size - head.length),
    Buffer.from('\r\n--x--\r\n'),
  ])
  const answer = await app.inject({
    method: 'POST',
    url: `${apiRoot}/upload/image/0/${as}`,
    payload,
    headers: { 'content-type': 'multipart/form-data; boundary=x' },
  })
  return answer.json<{ ret: number }>()
}

/** A new employee, who has used nothing of today's limits yet. */
const addNewEmployee = () => addEmployee(1).UserID

/** Whether a user who has uploaded `Size` bytes of pictures today may upload one more. */
const mayUploadMore = (UserID: number, Size: number) => {
  // Only the row is stored, without a file, so that a day's use of many bytes costs nothing. The
  // real upload of 100 bytes then comes on top: with a limit of 1,000,000, it passes after 500,000
  // bytes and is refused after 2,000,000.
  db.insert('picture', { Path: `${UserID} ${Size}`, UserID, StoreID, Size, Created: '9999' })
  return isDone(uploadPicture(9, 100, openSession(db, UserID, StoreID)))
}

const fill = (table: string, rows: number, row: object) => {
  // Emptying the table first makes the number of rows exact, also after earlier tests and on a
  // retry. The table's name becomes part of the SQL, so pass only fixed names.
  db.run(`delete from ${table}`)
  for (let count = 0; count < rows; count++) db.insert(table, row)
}

/** Stores a notice, and lets a phone ask for it without receiving the reply. */
const leaveNoticeUnread = async (letters: number, mobile: number) => {
  fill('notice', 1, { NoticeID: 1, Title: '', Content: 'x'.repeat(letters), Created: 0 })
  // Replies leave in the order of their requests. The first request waits for a text message that is never sent, so the
  // reply to the second one, a long notice, stays in memory.
  const phone = await connectPhone(
    `GET ${apiRoot}/storeuser/acceptinvite/${owner}/${mobile} HTTP/1.1\r\nhost: shop\r\n\r\n`
    + `GET ${apiRoot}/notice/1/${token} HTTP/1.1\r\nhost: shop\r\n\r\n`,
  )
  // Gives the server time to read both requests and prepare the notice. The caller must destroy
  // the returned phone, or the reply goes on counting as unread.
  await sleep(50)
  return phone
}

/**
 * A call that accepts text, lists and records alike, so that a refusal comes from the limit and
 * not from the contents.
 */
const anyBody = '/user/wxapp/unbanding'

/** Each function uses this amount of what its limit counts, and returns whether the server allowed it. */
const isAllowedByLimit: Record<keyof typeof limits, (amount: number) => boolean | Promise<boolean>> = {
  maxPublicBodySize: size => isDone(call('', 'POST', '/user/unlogin', 'x'.repeat(size))),
  maxStaffBodySize: size => isDone(api('PUT', anyBody, 'x'.repeat(size))),
  maxFileSize: size => isDone(uploadPicture(9, size)),
  maxPixels: dots => isDone(uploadPicture(dots)),
  maxRecordsPerRequest: count => isDone(api('PUT', anyBody, Array(count).fill({}))),
  maxValuesPerList: count => isDone(api('PUT', anyBody, Array(count).fill(1))),
  // The eight inner lists count as values too: 40 gives 8 lists of 4 values, 32 + 8 = 40, and 160
  // gives 8 lists of 19. So no list gets above `maxValuesPerList`, which is 20 here.
  maxValuesPerBody: count => isDone(api('PUT', anyBody, Array(8).fill(Array(count / 8 - 1).fill(1)))),
  maxBodyDepth: levels => isDone(api('PUT', anyBody, '['.repeat(levels) + ']'.repeat(levels))),
  // Each waiting request counts as its body plus `maxPublicBodySize`, which is therefore
  // subtracted. For 5000, ten bodies of 100 letters count as 10 × (100 + 400). For 20,000 a body
  // has 1600 letters, still below `maxStaffBodySize`.
  maxWaitingBytesPerUser: size => isAllDone(10, () => api('PUT', anyBody, 'x'.repeat(size / 10 - limits.maxPublicBodySize))),
  maxWaitingPublicRequests: count => isAllDone(count, () => call('', 'POST', '/user/unlogin', '')),
  maxUnreadReplyLength: async letters => {
    // The notice has half of the letters because it is asked for twice: one reply stays unread,
    // the other is the one being tested. For 16,000 the unread one alone has 8000 letters, which
    // is the whole limit.
    const phone = await leaveNoticeUnread(letters / 2, 13900000000 + letters)
    const isAnswered = await isDone(api('GET', '/notice/1'))
    phone.destroy()
    return isAnswered
  },
  maxReadLength: letters => {
    fill('unit', 1, { StoreID, UnitName: 'x'.repeat(letters) })
    return isDone(api('GET', '/units'))
  },
  maxConnectionsPerIP: async count => {
    const opened = await Promise.all(Array.from({ length: count }, () => connectPhone()))
    await sleep(50)
    const isOpen = opened.every(phone => !phone.closed)
    for (const phone of opened) phone.destroy()
    // The server has to notice that these connections are gone, or they would count against the
    // next call.
    await sleep(50)
    return isOpen
  },
  maxRequestTime: async time => {
    // Announces 100 bytes but sends one, so the request never arrives completely.
    const phone = await connectPhone('POST /salesapi/api/user/unlogin HTTP/1.1\r\nhost: shop\r\ncontent-length: 100\r\n\r\n{')
    await sleep(time)
    return !phone.closed
  },
  maxIdleTime: async time => {
    const phone = await connectPhone()
    await sleep(time)
    return !phone.closed
  },
  maxParallelHashes: async count => {
    // Earlier hashing may have left a higher number. With four calls at once the highest number
    // stays at 2, so the comparison fails as expected.
    hashes.most = 0
    await Promise.all(Array.from({ length: count }, () => hashPassword('')))
    return hashes.most === count
  },
  maxRecordBytesPerDay: async size => {
    // Removes free space from the database file. New records would fill it first, and the limit counts only by how much the file grows.
    db.exec('vacuum')
    const as = signIn(addNewEmployee(), StoreID)
    // Counts 5000 bytes for each supplier: 5 suppliers for 25,000 bytes, 20 for 100,000. The
    // number in front of the name differs in each round and between both calls.
    for (let saved = 0; saved < size; saved += 5000) {
      if (!await isDone(as('POST', '/supplier', { SupplierName: `${size + saved}${'茶'.repeat(490)}` }))) return false
    }
    return true
  },
  maxPictureBytesPerDay: size => mayUploadMore(addNewEmployee(), size),
  maxPortraitBytesPerDay: size => mayUploadMore(addUser(db, { UserName: '李四' }), size),
  minFreeDiskSpace: async taken => {
    const heard = vi.spyOn(console, 'error').mockImplementation(() => {})
    // Taking 500,000 bytes leaves 2,500,000 free, above the minimum of 1,000,000. Taking 2,000,000
    // leaves just the minimum, where the picture is refused.
    disk.free = 3e6 - taken
    const isKept = await isDone(uploadPicture(9))
    heard.mockRestore()
    return isKept
  },
  maxRows: async rows => {
    fill('notice', rows, { Title: '', Content: '', Created: 0 })
    // Asks for far more rows than the limit, so only the server can shorten the list. Of 8 notices
    // it returns 4, which isn't `rows`.
    return (await api<unknown[]>('POST', '/notices/0/-1', { Page: 1, PageSize: 1e6 })).Data?.length === rows
  },
  maxForms: async rows => {
    fill('documenttemplate', rows, { StoreID, TemplateType: 'OtherIncome', TemplateName: '', TemplateValue: '{}', CreatedDate: 0 })
    return (await api<unknown[]>('POST', '/template/OtherIncome/list', { Page: 1, PageSize: 1e6 })).Data?.length === rows
  },
  maxChoices: rows => {
    // The table gets `rows` categories directly, past the limit, and the call then tries to add
    // one more.
    fill('producttype', rows, { StoreID, ParentID: 0, ProductTypeName: '' })
    return isDone(api('POST', '/producttype', { ProductTypeName: '茶' }))
  },
  maxPhones: async count => {
    const Mobile = `139000000${count}`
    const UserID = addUser(db, { UserName: '李四', Mobile, PasswordHash: `:${'0'.repeat(64)}` })
    for (let phone = 0; phone < count; phone++) {
      await app.inject({
        method: 'POST',
        url: `${apiRoot}/user/applet/login/${'0'.repeat(32)}`,
        payload: JSON.stringify({ Mobile, Password: 'A' }),
        headers: { phone: `${phone}` },
      })
    }
    // All sign-ins may succeed, but the server remembers only `maxPhones` of them. After 20
    // sign-ins fewer than 20 rows remain, which makes this false.
    return ['session', 'phone'].every(table => db.all(`select 1 from ${table} where UserID = ?`, UserID).length === count)
  },
}

test('with too many connections, a new one replaces a silent one, but not one that waits for a reply', { retry: 3 }, async () => {
  // The random number keeps a retry from inviting the same phone again.
  const waiting = await connectPhone(`GET ${apiRoot}/storeuser/acceptinvite/${owner}/${13800000000 + Math.floor(1e8 * Math.random())} HTTP/1.1\r\nhost: shop\r\n\r\n`)
  await sleep(20)
  const silent = []
  for (let count = 0; count < limits.maxConnectionsPerIP; count++) silent.push(await connectPhone())
  const phone = await connectPhone('GET /salesapi/server.html HTTP/1.1\r\nhost: shop\r\n\r\n')
  // `close` resolves the promise as well, so a refused connection fails the comparison instead of
  // hanging the test.
  expect(String(await new Promise(resolve => { phone.once('data', resolve).once('close', resolve) }))).toContain('"ret":0')
  expect([waiting, silent[0], silent.at(-1)].map(each => each?.closed)).toEqual([false, true, false])
  for (const each of [waiting, phone, ...silent]) each.destroy()
})

test('with too many connections, a new one replaces one that stopped in the middle of a request, but not one that is still sending', { retry: 3 }, async () => {
  const half = (path: string) => `POST ${apiRoot}${path} HTTP/1.1\r\nhost: shop\r\ncontent-length: 300\r\n\r\n{`
  const letters = []
  const picture = await connectPhone(half(`/user/wxapp/unbanding/${token}`))
  for (let count = 0; count < limits.maxWaitingPublicRequests; count++) letters.push(await connectPhone(half('/user/unlogin')))
  // No more than `maxWaitingPublicRequests` requests may wait without a sign-in, so the others
  // carry a token. With the picture there are 1 + 6 + 3 = 10 connections, and the next one has to
  // replace one.
  while (letters.length + 1 < limits.maxConnectionsPerIP) letters.push(await connectPhone(half(`/user/wxapp/unbanding/${token}`)))
  await sleep(20)
  // The picture's connection is the oldest, but this byte makes it the one that was active last.
  // `letters[0]` has then been silent the longest.
  picture.write('x')
  await sleep(20)
  const phone = await connectPhone('GET /salesapi/server.html HTTP/1.1\r\nhost: shop\r\n\r\n')
  expect(String(await new Promise(resolve => { phone.once('data', resolve).once('close', resolve) }))).toContain('"ret":0')
  expect([picture, letters[0], letters.at(-1)].map(each => each?.closed)).toEqual([false, true, false])
  for (const each of [picture, phone, ...letters]) each.destroy()
})

test('a reply that is longer than the limit is sent, but to nobody else until its phone has received it', async () => {
  const phone = await leaveNoticeUnread(limits.maxUnreadReplyLength, 13900000001)
  const colleague = signIn(addNewEmployee(), StoreID)
  expect(await colleague('GET', '/notice/1')).toMatchObject({ Msg: '请求太频繁，稍后再试' })
  phone.destroy()
  // The server learns of the closed connection a little later, so the question is repeated until
  // the unread reply no longer counts.
  await expect.poll(() => isDone(colleague('GET', '/notice/1'))).toBe(true)
})

test('when an account has too many sessions, the one in use stays', async () => {
  const UserID = addUser(db, { UserName: '收银台' })
  const till = openSession(db, UserID, StoreID)
  db.update('session', { Seen: steadyTime(db, 60) }, { UserID })
  for (let phone = 1; phone < limits.maxPhones; phone++) openSession(db, UserID, StoreID)
  // Gives the nine other sessions a time of their own, apart from the till's, as if they had been
  // opened earlier than now.
  db.run('update session set Seen = ? where UserID = ? and Seen > ?', steadyTime(db, 30), UserID, steadyTime(db, 50))
  const asks = async () => (await call(till, 'GET', '/user/info')).ret
  // This call is also the use that the test is about: it comes before the eleventh session, which
  // makes the server drop one.
  expect(await asks()).toBe(200)
  openSession(db, UserID, StoreID)
  expect(await asks()).toBe(200)
})

test('a disk without space for pictures is logged once, until a picture can be saved again', async () => {
  const heard = vi.spyOn(console, 'error').mockImplementation(() => {})
  const free = disk.free
  // The first failure is logged and the second isn't. The saved picture in between makes the
  // fourth upload count as a new failure, hence two messages.
  for (const room of [0, 0, free, 0]) {
    disk.free = room
    expect(await isDone(uploadPicture(9))).toBe(room > 0)
  }
  disk.free = free
  expect(heard).toHaveBeenCalledTimes(2)
  heard.mockRestore()
})

test('the list of all sales of a product is refused if it has more rows than the limit', async () => {
  const { Data: goods } = await api('POST', '/product', { ProductName: '茶', IsZeroStock: 1, Status: 1 })
  const sell = () => api('POST', '/salesorderinfo', {
    SalesOrder: { OrderDate: '2026-05-01' },
    SaleOrderProducts: [{ ProductID: goods, Amount: 1 }],
  })
  const read = () => Promise.all(['sales', 'profit'].map(async report =>
    (await api('GET', `/stat/${report}/product/flow/${goods}/20260501/20260501`)).ret))
  // Each sale adds one row to both reports. Four rows are still allowed, and the fifth makes both
  // refuse with -1 instead of leaving out a row.
  for (let sale = 0; sale < limits.maxRows; sale++) await sell()
  expect(await read()).toEqual([200, 200])
  await sell()
  expect(await read()).toEqual([-1, -1])
})

// Some limits are times, which a busy machine can miss: hence the retries.
test.each(Object.entries(isAllowedByLimit))('the limit %s allows half of its value, and refuses twice its value', { retry: 3 }, async (name, attempt) => {
  const limit = new Map(Object.entries(limits)).get(name) ?? 0
  // The calls run one after the other, half the limit first, so neither adds to what the other has
  // in use.
  expect([await attempt(limit / 2), await attempt(2 * limit)]).toEqual([true, false])
})
