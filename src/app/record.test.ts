import { reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import { edited, useRecord } from './record.ts'

vi.mock('#src/runtime/pages.ts', () => ({ pageState: (initial: object) => reactive(initial) }))
vi.mock('#src/app/entry.ts', () => ({ isDone: ({ ret }: { ret: number }) => ret === 200 }))
vi.mock('#src/datas/http.ts', () => ({ troubleOf: ({ ret }: { ret: number }) => `trouble ${ret}` }))

const server = { ret: 200, Data: { Name: 'Ann', Tel: '1', Address: 'North', LabelID: '' } }
const open = async () => {
  const record = useRecord(async () => structuredClone(server))
  await record.load()
  if (!record.item || !record.loaded) throw new Error('not read')
  return { record, item: () => record.item ?? server.Data }
}

it('sends what stood in the fields that the person changed, and keeps them when the record is read anew', async () => {
  const { record, item } = await open()
  record.edit()
  item().Tel = '2'
  server.Data.Address = 'South'
  await record.load()
  expect(item()).toEqual({ Name: 'Ann', Tel: '2', Address: 'South', LabelID: '' })
  expect(edited({ loaded: record.loaded ?? server.Data, item: item() }).Before).toEqual({ Tel: '1' })
  record.cancel()
  expect(item().Tel).toBe('1')
})

it('shows a record that somebody else changed first, and takes over what was typed when asked to', async () => {
  const { record, item } = await open()
  record.edit()
  item().Name = 'Anna'
  server.Data.LabelID = '3'
  await record.overtake()
  expect(record).toMatchObject({ isEditing: false, item: { Name: 'Ann', LabelID: '3' } })
  record.takeOver()
  expect(record).toMatchObject({ isEditing: true, item: { Name: 'Anna', LabelID: '3' } })
  server.ret = 0
  await record.load()
  expect(record).toMatchObject({ trouble: 'trouble 0', item: { Name: 'Anna' } })
})
