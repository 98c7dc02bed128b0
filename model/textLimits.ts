import type { LanguageTag } from './language.ts'

/** How many letters a text may have: the same in every language. */
const text = (most: number) => ({ chinese: most, letters: most })

/** Names and addresses: what one Chinese character says takes three letters elsewhere. */
const name = (chinese: number, letters = 3 * chinese) => ({ chinese, letters })

/** Every text that people type, by what it says. A field names its own as `maxlength`, and so does the server where it is strict. */
const limits = {
  shopName: name(30),
  ownName: name(11),
  staffName: name(20),
  /** Of somebody who asks the company for something. */
  callerName: name(30),
  partyName: name(20),
  contactName: name(20),
  receiverName: name(10),
  carrierName: name(30),
  goodsName: name(30),
  categoryName: name(10),
  unitName: name(3),
  brandName: name(21),
  labelName: name(4),
  /** What an income, an expense or a claim is booked under. */
  itemName: name(5, 20),
  accountName: name(20),
  bankName: name(10),
  payeeAccount: name(50),
  warehouseName: name(20),
  templateName: name(20),
  offerName: name(50),

  shopAddress: name(60),
  partyAddress: name(50),
  /** Behind province, city and county. */
  street: name(30),
  /** Where an address has no such parts. */
  wholeAddress: text(100),

  remark: text(200),
  /** Beside the figures of a line. */
  lineText: text(100),
  /** The same where goods are picked. */
  pickedText: text(200),
  partyRemark: text(50),
  quoteRemark: text(20),
  introduction: text(150),
  followUp: text(500),
  offerSpec: text(30),

  partyCode: text(20),
  storedCustomerNumber: text(16),
  goodsCode: text(35),
  goodsNumber: text(32),
  barCode: text(30),
  parcelNumber: text(30),
  documentNumber: text(12),
  bankNumber: text(19),
  mobile: text(11),
  anyPhone: text(18),
  landline: text(20),
  email: text(32),
  website: text(32),
  password: text(16),
  proof: text(6),
}

export type TextKind = keyof typeof limits

/**
 * How many letters a text of this kind may have in a language.
 * Without one, as on the server, it is what the most generous language takes.
 */
export const maxLength = (kind: TextKind, language?: LanguageTag) => limits[kind][language?.startsWith('zh') ? 'chinese' : 'letters']
