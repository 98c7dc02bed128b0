import { reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { useFormSubmit } from './formSubmit.ts'

const told: string[] = []
const page = {}
// No component is mounted in this test, so run `onMounted` callbacks immediately.
vi.mock('vue', async original => ({ ...await original<object>(), onMounted: (run: () => unknown) => run() }))
vi.mock('#src/runtime/pages.ts', () => ({
  usePage: () => page,
  pages: [],
  usePageState: (initial: object) => reactive(initial),
  isOnTop: () => true,
}))
vi.mock('#src/runtime/toast.ts', () => ({ useToast: () => ({ show: async ({ text }: { text: string }) => { told.push(text) } }) }))
vi.mock('#src/runtime/dialogs.ts', () => ({ whileSaving: (task: () => unknown) => task() }))
vi.mock('#src/app/textLimits.ts', () => ({ findRefusedField: () => undefined }))

it.each<[Reply, string]>([
  [{ ret: 0 }, '网络异常，请稍后再试'],
  [{ ret: 203, Msg: '密码错误' }, '密码错误'],
  [{ ret: -1, Msg: '验证已失效，请重新获取' }, '验证已失效，请重新获取'],
  [{ ret: 203 }, '删除失败'],
])('a form that gets the reply %o shows the notice %s', async (reply, text) => {
  expect(await useFormSubmit().send(async () => reply, '删除失败')).toBeUndefined()
  expect(told.pop()).toBe(text)
})

it('while a form shows its success, it can\'t be sent again and no other notice appears; then the page moves on once', async () => {
  const { tell, send, finish } = useFormSubmit()
  const save = vi.fn(async () => ({ ret: 200 }))
  const next = vi.fn()
  await send(save)
  const end = finish('保存成功', next)
  expect(await send(save)).toBeUndefined()
  await tell('列表中已存在该项目名称')
  await end
  expect(told).toEqual(['保存成功'])
  expect([save, next].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})
