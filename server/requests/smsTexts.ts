import { languages, type LanguageTag } from '#model/language.ts'
import { fillPlaceholders } from '#model/reply.ts'

/** The app names one of its languages in each request. Other programs may name any, for which this returns undefined. */
export const findSupportedLanguage = (named?: string) => languages.find(language => language === named)

/** Text messages, without the sender's name that begins each of them. */
const messages = {
  code: {
    'zh-CN': '您的验证码是{}，10分钟内有效。如非本人操作，请忽略本短信。',
    'zh-TW': '您的驗證碼是{}，10分鐘內有效。如非本人操作，請忽略本短信。',
    en: 'Your code is {}. It is valid for 10 minutes. If you did not ask for it, ignore this message.',
    ug: 'دەلىللەش كودىڭىز {}، 10 مىنۇت ئىچىدە كۈچكە ئىگە. ئۆزىڭىز سورىمىغان بولسىڭىز، بۇ ئۇچۇرغا پەرۋا قىلماڭ.',
    vi: 'Mã xác minh của bạn là {}, có hiệu lực trong 10 phút. Nếu bạn không yêu cầu mã này, hãy bỏ qua tin nhắn.',
  },
  joined: {
    'zh-CN': '您已加入{}，登录账号为本手机号，密码是{}，请登录后尽快修改。',
    'zh-TW': '您已加入{}，登錄賬號為本手機號，密碼是{}，請登錄後盡快修改。',
    en: 'You have joined {}. Sign in with this phone number and the password {}, and change it soon.',
    ug: 'سىز {} غا قوشۇلدىڭىز. مۇشۇ تېلېفون نومۇرى ۋە {} مەخپىي نومۇرى بىلەن كىرىڭ، كىرگەندىن كېيىن مەخپىي نومۇرنى تېزدىن ئۆزگەرتىڭ.',
    vi: 'Bạn đã gia nhập {}. Đăng nhập bằng số điện thoại này với mật khẩu {} và đổi mật khẩu sớm nhé.',
  },
  memberJoined: {
    'zh-CN': '尊敬的{}，您已成为本店会员，欢迎常来。',
    'zh-TW': '尊敬的{}，您已成為本店會員，歡迎常來。',
    en: 'Dear {}, you are now a member of our shop. We look forward to seeing you often.',
    ug: 'ھۆرمەتلىك {}، سىز دۇكىنىمىزنىڭ ئەزاسى بولدىڭىز، دائىم كېلىپ تۇرۇڭ.',
    vi: 'Kính gửi {}, quý khách đã là thành viên của cửa hàng. Rất mong được đón tiếp quý khách.',
  },
  cardChanged: {
    'zh-CN': '尊敬的{}，您的会员卡余额变动{}元，现有余额{}元。',
    'zh-TW': '尊敬的{}，您的會員卡餘額變動{}元，現有餘額{}元。',
    en: 'Dear {}, your member card has changed by {}. Its balance is now {}.',
    ug: 'ھۆرمەتلىك {}، ئەزالىق كارتىڭىزدىكى پۇل {} ئۆزگەردى، ھازىرقى قالدۇق {}.',
    vi: 'Kính gửi {}, thẻ thành viên của quý khách thay đổi {}, số dư hiện tại là {}.',
  },
  stockLow: {
    'zh-CN': '{}的库存只剩{}，请及时补货。',
    'zh-TW': '{}的庫存只剩{}，請及時補貨。',
    en: '{}: only {} left in stock. Please restock in time.',
    ug: '{}: ئامباردا پەقەت {} قالدى، ۋاقتىدا مال تولۇقلاڭ.',
    vi: '{} chỉ còn {} trong kho, vui lòng bổ sung kịp thời.',
  },
  fewLeft: {
    'zh-CN': '本月可用短信只剩{}条。',
    'zh-TW': '本月可用短信只剩{}條。',
    en: 'Only {} messages are left for this month.',
    ug: 'بۇ ئايدا ئىشلىتىشكە بولىدىغان ئۇچۇردىن پەقەت {} قالدى.',
    vi: 'Tháng này chỉ còn {} tin nhắn.',
  },
} satisfies Record<string, Record<LanguageTag, string>>

type Message = keyof typeof messages

const isChinese = (language: LanguageTag) => language.startsWith('zh')

/** Without this invisible character, a minus among Uyghur letters would appear behind its number. */
const leftToRightMark = '\u200E'

/** Chinese messages show numbers without separators. */
const formatNumber = (language: LanguageTag, value: number) => isChinese(language)
  ? String(value)
  : `${language === 'ug' && value < 0 ? leftToRightMark : ''}${new Intl.NumberFormat(language, { maximumFractionDigits: 4 }).format(value)}`

export const messageText = (language: LanguageTag, message: Message, ...values: (string | number)[]) =>
  fillPlaceholders(messages[message][language], values.map(value => typeof value === 'number' ? formatNumber(language, value) : value))

export const withSenderName = (language: LanguageTag, sender: string, text: string) =>
  isChinese(language) ? `【${sender}】${text}` : `[${sender}] ${text}`
