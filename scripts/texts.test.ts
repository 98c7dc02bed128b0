import { expect, test } from 'vitest'
import { languageMap as traditional } from '#src/static/lang/zh_TW.ts'
import { findUnusedEntries, readTexts } from './texts.ts'

const page = `<script setup lang="ts">
// 注释 is no text
const tabs = txt([{ name: '销售', tap: () => showToast('忘了') }])
const sign = asWritten('微信')
type Kind = '现金'
if (tabs[0].name === '采购') showToast(translateTxt(done ? '成功' : '失败'))
showToast(translateTxt(\`共\${count}\`))
</script>

<template>
  <van-field placeholder="姓名" :label="translateTxt('电话')" @click="tapped = true; title = '标题'" />
  <p>
    保存 {{ translateTxt('取消') }}{{ '直接' }}
  </p>
  <article lang="zh-CN">用户协议</article>
</template>
`

const routes = `import { excessOf, lateText, type Returnable } from '#model/returns.ts'
const name = row?.Name ?? refuse('请输入名称', 202)
if (taken) refuse('编号已被“{}”使用', -1, taken)
if (taken) refuse(\`编号已被“\${taken}”使用\`)
const reply = { ret: 203, Msg: '密码错误' }
const excess = excessOf(left)
if (excess) refuse(excess)
if (late) refuse(lateText)
const taken = \`编号已被\${name}使用\`
if (name) refuse(taken)
db.insert('account', { Name: '现金' })
`

test('the text check finds the reasons with which the server refuses, and reports those that can\'t be translated', () => {
  expect(readTexts('server/routes.ts', routes).map(({ line, text, correction }) => [line, text, Boolean(correction)])).toEqual([
    [2, '请输入名称', false], [3, '编号已被“{}”使用', false], [4, '`编号已被“${taken}”使用`', true], [5, '密码错误', false], [10, 'taken', true],
  ])
})

test('the text check reports texts of a page that aren\'t translated, and finds those that the language packs must contain', () => {
  const texts = readTexts('page.vue', page)
  expect(texts.filter(({ correction }) => correction).map(({ line, text }) => `${line} ${text}`))
    .toEqual(['3 忘了', '7 共', '11 姓名', '11 标题', '13 保存', '13 直接'])
  expect(texts.filter(({ correction }) => !correction).map(({ text }) => text)).toEqual(['销售', '成功', '失败', '电话', '取消'])
})

test('the text check reports entries of the language packs that are never used; names in seed data count as used', () => {
  const sources = [page, `const industries = numbered('食品酒水 日用百货')`]
  expect(findUnusedEntries(sources, { en_US: { 取消: 'Cancel', 日用百货: 'Groceries', 百货: 'Goods' }, vi_VN: { 第一步: 'Bước 1' } })).toEqual(['百货', '第一步'])
})

test('the language pack for Traditional Chinese contains no simplified characters', () => {
  const pairs = Object.entries(traditional).flatMap(([text, written]) =>
    !text.startsWith('siml_') && text.length === written.length
      ? Array.from(text, (character, at) => [character, written[at]] as const)
      : [])
  const kept = new Set(pairs.flatMap(([character, written]) => character === written ? character : []))
  const simplified = new Set(pairs.flatMap(([character]) => kept.has(character) ? [] : character))
  expect(Object.values(traditional).filter(written => [...written].some(character => simplified.has(character)))).toEqual([])
})
