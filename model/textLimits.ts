import type { LanguageTag } from './language.ts'

/** The same limit for Chinese characters and for letters. */
const equalLimits = (max: number) => ({ chinese: max, letters: max })

/** Names and addresses need three letters for what one Chinese character says. */
const nameLimits = (chinese: number, letters = 3 * chinese) => ({ chinese, letters })

/**
 * The maximum length of each kind of text that people type. Input fields name the kind as `maxlength`; the server checks
 * some kinds too.
 */
const limits = {
  shopName: nameLimits(30),
  ownName: nameLimits(11),
  staffName: nameLimits(20),
  /** A person who sends an enquiry to the company. */
  callerName: nameLimits(30),
  partyName: nameLimits(20),
  contactName: nameLimits(20),
  receiverName: nameLimits(10),
  carrierName: nameLimits(30),
  goodsName: nameLimits(30),
  categoryName: nameLimits(10),
  unitName: nameLimits(3),
  brandName: nameLimits(21),
  labelName: nameLimits(4),
  /** Types of other income, other expense and expense claims. */
  itemName: nameLimits(5, 20),
  accountName: nameLimits(20),
  bankName: nameLimits(10),
  payeeAccount: nameLimits(50),
  warehouseName: nameLimits(20),
  templateName: nameLimits(20),
  offerName: nameLimits(50),

  shopAddress: nameLimits(60),
  partyAddress: nameLimits(50),
  /** An address without its province, city and county. */
  street: nameLimits(30),
  /** An address that isn't divided into province, city and street. */
  wholeAddress: equalLimits(100),

  remark: equalLimits(200),
  /** Remark in a line of a document. */
  lineText: equalLimits(100),
  /** Remark of a product that is being added to a document. */
  pickedText: equalLimits(200),
  partyRemark: equalLimits(50),
  quoteRemark: equalLimits(20),
  introduction: equalLimits(150),
  followUp: equalLimits(500),
  offerSpec: equalLimits(30),

  partyCode: equalLimits(20),
  storedCustomerNumber: equalLimits(16),
  goodsCode: equalLimits(35),
  goodsNumber: equalLimits(32),
  barCode: equalLimits(30),
  parcelNumber: equalLimits(30),
  documentNumber: equalLimits(12),
  bankNumber: equalLimits(19),
  mobile: equalLimits(11),
  anyPhone: equalLimits(18),
  landline: equalLimits(20),
  email: equalLimits(32),
  website: equalLimits(32),
  password: equalLimits(16),
  proof: equalLimits(6),
}

export type TextKind = keyof typeof limits

/** The maximum length of a kind of text. Without a `language`, as on the server, it is the highest of all languages. */
export const maxLength = (kind: TextKind, language?: LanguageTag) => limits[kind][language?.startsWith('zh') ? 'chinese' : 'letters']
