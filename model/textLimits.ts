import type { LanguageTag } from './language.ts'

/** The same limit for Chinese characters and for letters. */
const text = (most: number) => ({ chinese: most, letters: most })

/** Names and addresses need three letters for what one Chinese character says. */
const name = (chinese: number, letters = 3 * chinese) => ({ chinese, letters })

/**
 * The maximum length of each kind of text that people type. Input fields name the kind as `maxlength`; the server checks
 * some kinds too.
 */
const limits = {
  shopName: name(30),
  ownName: name(11),
  staffName: name(20),
  /** A person who sends an enquiry to the company. */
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
  /** Types of other income, other expense and expense claims. */
  itemName: name(5, 20),
  accountName: name(20),
  bankName: name(10),
  payeeAccount: name(50),
  warehouseName: name(20),
  templateName: name(20),
  offerName: name(50),

  shopAddress: name(60),
  partyAddress: name(50),
  /** An address without its province, city and county. */
  street: name(30),
  /** An address that isn't divided into province, city and street. */
  wholeAddress: text(100),

  remark: text(200),
  /** Remark in a line of a document. */
  lineText: text(100),
  /** Remark of a product that is being added to a document. */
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

/** The maximum length of a kind of text. Without a `language`, as on the server, it is the highest of all languages. */
export const maxLength = (kind: TextKind, language?: LanguageTag) => limits[kind][language?.startsWith('zh') ? 'chinese' : 'letters']
