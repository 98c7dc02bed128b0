import { setTimeout } from 'node:timers/promises'
import { reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import { toEditRequest, useRecord } from './record.ts'

const sent = { RequestID: '', isUnanswered: false }
const page = { sent: () => [sent] }
vi.mock('#src/runtime/pages.ts', () => ({ usePage: () => page, usePageState: (initial: object) => reactive(initial) }))
vi.mock('#src/runtime/dialogs.ts', () => ({ whileLoading: (_: string, work: () => unknown) => work() }))
vi.mock('#src/datas/http.ts', () => ({ errorText: ({ ret }: { ret: number }) => `trouble ${ret}` }))

const server = { ret: 200, Data: { Name: 'Ann', Tel: '1', Address: 'North', LabelID: '' } }
const open = async (line = async () => {}) => {
  const record = useRecord(async () => {
    await line()
    return structuredClone(server)
  })
  await record.load()
  if (!record.item || !record.loaded) throw new Error('not read')
  return { record, item: () => record.item ?? server.Data }
}

it('a record that is read again during an edit keeps the changed fields, and is saved with their previous values', async () => {
  const { record, item } = await open()
  record.edit()
  item().Tel = '2'
  server.Data.Address = 'South'
  await record.load()
  expect(item()).toEqual({ Name: 'Ann', Tel: '2', Address: 'South', LabelID: '' })
  expect(toEditRequest({ loaded: record.loaded ?? server.Data, item: item() }).Before).toEqual({ Tel: '1' })
  record.cancel()
  expect(item().Tel).toBe('1')
})

it('a record that is read twice shows the result of the later request, even if the earlier reply comes last', async () => {
  const answers: ((Name: string) => void)[] = []
  const record = useRecord(() => new Promise<{ ret: number, Data: { Name: string } }>(resolve => {
    answers.push(Name => resolve({ ret: 200, Data: { Name } }))
  }))
  const looks = [record.load(), record.load()]
  answers[1]?.('new')
  await looks[1]
  answers[0]?.('old')
  await looks[0]
  expect(record.item).toEqual({ Name: 'new' })
})

it('an edit whose reply was lost stays unchanged when the record is read again, since it may be saved', async () => {
  const { record, item } = await open()
  record.edit()
  item().Tel = '3'
  server.Data.Tel = '3'
  const before = toEditRequest({ loaded: record.loaded ?? server.Data, item: item() })
  sent.isUnanswered = true
  await record.load()
  expect(toEditRequest({ loaded: record.loaded ?? server.Data, item: item() })).toEqual(before)
  sent.isUnanswered = false
  server.Data.Tel = '1'
})

it('after a conflict, the edit is only applied again once the other user\'s version is loaded', async () => {
  const { record, item } = await open(() => setTimeout(9))
  record.edit()
  item().Name = 'Anna'
  server.Data.LabelID = '2'
  void record.showConflict()
  // The phone wakes up, which refreshes the record.
  void record.refresh()
  await record.reapplyEdit()
  expect(record).toMatchObject({ item: { Name: 'Anna', LabelID: '2' }, loaded: { Name: 'Ann', LabelID: '2' } })
})

it('after a conflict, the record shows the other user\'s version, to which the edit can be applied', async () => {
  const { record, item } = await open()
  record.edit()
  item().Name = 'Anna'
  server.Data.LabelID = '3'
  await record.showConflict()
  expect(record).toMatchObject({ isEditing: false, item: { Name: 'Ann', LabelID: '3' } })
  record.edit()
  expect(record.refusal()).toBe('您的修改还没有保存')
  await record.reapplyEdit()
  expect(record.refusal()).toBeUndefined()
  expect(record).toMatchObject({ isEditing: true, item: { Name: 'Anna', LabelID: '3' } })
  server.ret = 0
  await record.load()
  expect(record).toMatchObject({ trouble: 'trouble 0', item: { Name: 'Anna' } })
})

it('a record vanishes from the page if the user may no longer see it, even during an edit', async () => {
  server.ret = 200
  const { record, item } = await open()
  record.edit()
  item().Tel = '2'
  sent.isUnanswered = true
  server.ret = -403
  await record.load()
  expect(record).toMatchObject({ item: undefined, loaded: undefined, isEditing: false, trouble: 'trouble -403' })
})

it.each([
  [-1, '单据不存在或已被删除', 'vanishes'],
  [404, '该推广已结束', 'vanishes'],
  [-1, '请求太频繁，稍后再试', 'stays'],
  [0, 'no reply', 'stays'],
])('after the reply %i (%s), a record that isn\'t being edited %s', async (ret, Msg, result) => {
  Object.assign(server, { ret: 200, Msg: '' })
  const { record } = await open()
  Object.assign(server, { ret, Msg })
  record.edit()
  await record.load()
  expect(record.item).toBeDefined()
  record.cancel()
  await record.load()
  expect([record.item ? 'stays' : 'vanishes', record.trouble]).toEqual([result, `trouble ${ret}`])
})
