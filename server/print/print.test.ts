/*
 * Checks text conversion and templates through the API of a test store, and bar codes by calling
 * `createBarCodeCommand` directly. All tests share one store, so a saved template is still there
 * for later tests; each template test therefore uses a print type of its own.
 */
import { expect, test } from 'vitest'
import type { PrintTemplate, ReceiptTemplate } from '#model/print.ts'
import { createBarCodeCommand } from '#server/print/printerBytes.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const shop = startTestStore()
const { api } = shop

test('a receipt is converted to printer bytes, as a whole or in pieces that don\'t split a character', async () => {
  // The text arrives in quotes, with unescaped quotes inside, so it isn't valid JSON. `lead` holds
  // the extra spaces of a receipt that is printed in pieces.
  const receipt = (lead: string) => `"\t\t${lead}         晨光百货\n\t\t\r             销售单\n单号：XSD1\t"特价" ¥5\r\n\u001b@蒙牛纯牛奶250ml\n谢谢惠顾欢迎再来\n"`
  const whole = Buffer.from(String((await api('POST', '/StringToUnicode', receipt(''))).Data), 'base64')
  // With `fatal`, half a character throws instead of becoming a replacement sign.
  const read = new TextDecoder('gbk', { fatal: true })
  // The outer quotes, tabs, carriage returns and the escape byte are gone. The `@` after it stays,
  // as plain text.
  expect(read.decode(whole)).toBe('         晨光百货\n             销售单\n单号：XSD1"特价" ￥5\n@蒙牛纯牛奶250ml\n谢谢惠顾欢迎再来\n')

  const pieces = ((await api<string[]>('POST', '/stringtonnicodelist', receipt('        '))).Data ?? [])
    .map(piece => Buffer.from(piece, 'base64'))
  // Equal only if the eight extra spaces were removed and no byte was lost between pieces.
  expect(Buffer.concat(pieces)).toEqual(whole)
  for (const piece of pieces) {
    expect(piece.length).toBeLessThanOrEqual(80)
    expect(() => read.decode(piece)).not.toThrow()
  }
})

test('accents are removed before printing, since accented letters would be twice as wide', async () => {
  const [piece] = (await api<string[]>('POST', '/stringtonnicodelist', '"Đạm à"')).Data ?? []
  expect(Buffer.from(piece ?? '', 'base64').toString()).toBe('Dam a')
})

test('a text with thousands of accents on one letter keeps nobody waiting', { timeout: 2000 }, async () => {
  // The time limit is the real check here: work that grows with the square of the 200,000 accents
  // would exceed it.
  expect((await api('POST', '/StringToUnicode', `a${'\u0301'.repeat(100_000)}${'\u0323'.repeat(100_000)}`)).ret).toBe(200)
})

test('a shop name with two lines stays centred on a receipt that is printed in pieces', async () => {
  const [piece] = (await api<string[]>(
    'POST', '/stringtonnicodelist',
    '"\t\t          Cua hang Kim khi\n          Hoa Phat\n\t\t\r            Don ban\n"',
  )).Data ?? []
  // Of the ten spaces before the first line, eight are removed and two stay. The second line keeps
  // its ten.
  expect(Buffer.from(piece ?? '', 'base64').toString()).toBe('  Cua hang Kim khi\n          Hoa Phat\n            Don ban\n')
})

test('a label is printed with the leading spaces of its text', async () => {
  const [piece] = (await api<string[]>('POST', '/stringtonnicodelist', '"\t\t         6901234567892\n"')).Data ?? []
  // No line of tabs and a carriage return follows the text, as it does after a shop's name, so no
  // spaces are removed.
  expect(Buffer.from(piece ?? '', 'base64').toString()).toBe('         6901234567892\n')
})

/**
 * Reads a command back into its parts. The position is in bytes 2 and 3, low byte first. The two
 * bytes after the last `\x1dk` are the bar code system and the data length, and the data ends the
 * command.
 */
const commandOf = (code: string) => {
  const bytes = createBarCodeCommand({ code, width: 3, height: 100, left: 50, captionFont: 0, captionPlace: 0 })
  if (!bytes) return undefined
  const [system, length] = bytes.subarray(bytes.lastIndexOf('\x1dk') + 2)
  return {
    left: bytes.readUInt16LE(2),
    width: bytes[bytes.indexOf('\x1dw') + 2],
    system,
    data: bytes.subarray(-(length ?? 0)).toString('latin1'),
  }
}

// System 67 is EAN-13 and 73 is Code 128. There, `{C` packs two digits into a byte, so 12 and 34
// become 0x0c and 0x22; `{B` has one character per byte, and a literal `{` is doubled.
// `TB-2024-00017` has 178 modules, which take 356 dots at width 2, so it starts at 384 - 356 = 28.
// One more character adds 22 dots and leaves 6; with another one, 400 dots no longer fit.
test.each([
  ['6901234567892', { left: 50, width: 3, system: 67, data: '6901234567892' }],
  ['690123456789', { left: 50, width: 3, system: 67, data: '690123456789' }],
  // The check digit is wrong, and printers refuse such an EAN-13, so this becomes a Code 128.
  ['6901234567890', { left: 50, width: 2, system: 73, data: '{CE\x01\x17\x2dCY{B0' }],
  ['1234', { left: 50, width: 3, system: 73, data: '{C\x0c\x22' }],
  ['12345', { left: 50, width: 3, system: 73, data: '{B12345' }],
  ['A{7', { left: 50, width: 3, system: 73, data: '{BA{{7' }],
  ['TB-240000017', { left: 50, width: 2, system: 73, data: '{BTB-240000017' }],
  // Begins further left than 50, since the label is only 384 dots wide.
  ['TB-2024-00017', { left: 28, width: 2, system: 73, data: '{BTB-2024-00017' }],
  ['TB-2024-000017', { left: 6, width: 2, system: 73, data: '{BTB-2024-000017' }],
  ['TB-2024-0000017', undefined],
  ['货号7', undefined],
])('the bar code %s gives the printer command %j', (code, command) => {
  expect(commandOf(code)).toEqual(command)
})

test('a store has the default receipt template until it saves its own', async () => {
  const read = async (): Promise<ReceiptTemplate> =>
    JSON.parse((await api<PrintTemplate>('GET', '/print/template/SaleOrder')).Data?.Template ?? '')
  const usual = await read()
  expect(usual.printContent).toHaveLength(19)
  const save = async (Template: string) => (await api('POST', '/print/template', {
    PrintTemplateID: 0, PrintTemplateName: '', PrintFormat: 'txt', Template, PrintType: 'SaleOrder',
  })).ret
  // The first save inserts a row and the second updates it, since a store has one template for
  // each print type.
  for (const printFoot of ['谢谢', '再见']) expect(await save(JSON.stringify({ ...usual, printFoot }))).toBe(201)
  expect(await read()).toEqual({ ...usual, printFoot: '再见' })
  expect(await save('{broken')).toBe(-400)
  expect(await save(JSON.stringify({ ...usual, printFoot: '谢'.repeat(501) }))).toBe(-1)
  // Neither the broken JSON nor the foot of 501 characters has replaced the stored template.
  expect((await read()).printFoot).toBe('再见')
})

test('all employees can choose the fields of a print slip, but only the owner and managers can change its texts', async () => {
  const { addEmployee } = shop
  const save = async (RoleID: number, words: string, selected: 0 | 1) => {
    const { api: as } = addEmployee(RoleID)
    const Template = JSON.stringify({ printContent: [{ id: 1, name: words, selected }], printFoot: words })
    expect((await as('POST', '/print/template', {
      PrintTemplateName: '', PrintFormat: 'txt', Template, PrintType: 'PurchaseOrder',
    })).ret).toBe(201)
    const { printContent: [first], printFoot: foot } = JSON.parse(
      (await as<PrintTemplate>('GET', '/print/template/PurchaseOrder')).Data?.Template ?? '',
    )
    return [foot, first.name, first.selected]
  }
  // The order matters: role 5 saves over the template of role 1. Its texts are ignored, but its
  // choice of 0 is kept.
  expect([await save(1, '谢谢', 1), await save(5, '请转账到我的账号', 0)]).toEqual([['谢谢', '谢谢', 1], ['谢谢', '谢谢', 0]])
})

test('an employee who sends a template without entries removes none', async () => {
  const { api: as } = shop.addEmployee(4)
  const Template = JSON.stringify({ printContent: [], printFoot: '' })
  await as('POST', '/print/template', { Template, PrintType: 'ReserveOrder' })
  const { Data } = await api<PrintTemplate>('GET', '/print/template/ReserveOrder')
  // Nothing was stored for this type, so the employee's empty list was merged into the default
  // template, whose 19 entries stay.
  expect(JSON.parse(Data?.Template ?? '').printContent).toHaveLength(19)
})
