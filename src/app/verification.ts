import { NewImageCode, type SmsPurpose } from '#model/user.ts'
import type { Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { useSmsCountdown } from '#src/app/smsCountdown.ts'
import { httpVerifyCode } from '#src/datas/user.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { pageState } from '#src/runtime/pages.ts'
import { useToast } from '#src/runtime/toast.ts'
import { checkPhoneNumber } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/written.ts'

/** What differs between the pages on which people prove that a mobile number is theirs. */
interface VerificationKind {
  purpose: SmsPurpose
  number: { maxlength: number, fits: (mobile: string) => boolean, wrong: string }
  /** What the empty fields say. */
  placeholders: { mobile: string, imgCodeTxt: string, code: string }
  /** On the button that asks for the SMS code, at rest and while the countdown runs. */
  ask: string
  wait: string
  /** The number has an account, or the account a number. */
  taken: string
  wrongCode: string
  /** The SMS code is checked as soon as its field is left; else when the page asks for it. */
  checksOnLeave?: boolean
  /** What the person hears who leaves that field empty. */
  missingCode?: string
  /** Entering the field empties it of a code with this length that was never checked; without a length, of any. */
  emptiesAt?: number
  /** Takes up a countdown that another page began. */
  resumes: boolean
  /** Messages stay Chinese in every language. */
  chinese?: boolean
}

const usual = {
  number: { maxlength: 18, fits: checkPhoneNumber, wrong: txt('请输入正确的手机号码') },
  placeholders: txt({ mobile: '请输入手机号', imgCodeTxt: '请输入图形验证码', code: '请输入短信验证码' }),
  ask: txt('获取短信验证码'),
  wait: txt('获取短信验证码'),
  taken: txt('账号已注册'),
  wrongCode: txt('短信验证码错误'),
  resumes: true,
}

const kinds = {
  register: { ...usual, purpose: 1, checksOnLeave: true, emptiesAt: 4 },
  recover: { ...usual, purpose: 2, emptiesAt: 6, chinese: true },
  bindMobile: {
    ...usual,
    purpose: 1,
    number: { maxlength: 11, fits: mobile => /^1\d{10}$/.test(mobile), wrong: txt('请输入正确的手机号') },
    placeholders: txt({ mobile: '输入手机号码', imgCodeTxt: '输入图形验证码', code: '输入短信验证码' }),
    ask: txt('获取验证码'),
    wait: txt('后重新获取'),
    taken: txt('该手机号码已被绑定'),
    wrongCode: txt('短信验证码错误,请重新输入'),
    missingCode: txt('请输入短信验证码'),
    checksOnLeave: true,
    resumes: false,
  },
} satisfies Record<string, VerificationKind>

const noAnswer = txt('网络异常，请稍后再试')
const refusals: Partial<Record<number, string>> = txt({ [-204]: '帐号不存在', [-1]: '请求太频繁', [-100]: '请求太频繁' })

/** Why no SMS was sent; nothing when one is on its way. */
const refusalOf = ({ ret, Data = 0 }: Reply<number>, taken: string) => {
  if (ret === 0) return noAnswer
  if (Data === -201) return taken
  return refusals[Data] ?? (ret === 200 ? undefined : txt('验证码发送失败'))
}

/** What was proved last on each kind of page: whoever comes back within the minute can still type the code that arrived. */
const provedBefore: Partial<Record<keyof typeof kinds, { accepted: string, proof: string }>> = {}

/**
 * Proves in two steps that a number is the person's own: the code in a picture is good for one SMS, and the code of
 * the SMS for the proof that the page's own request carries.
 */
export const useVerification = (name: keyof typeof kinds) => {
  const kind: VerificationKind = kinds[name]
  const toast = useToast()
  const countdown = useSmsCountdown(kind)
  const say = (text: string) => kind.chinese ? text : translateTxt(text)
  const tell = (text: string) => toast.show({ type: 'text', text: say(text) })

  const state = pageState({
    mobile: '',
    /** Of the picture on show. */
    Guid: NewImageCode,
    imgCode: '',
    imgCodeTxt: '',
    code: '',
    /** 0 never checked, 1 begun or refused, 2 passed. */
    isChecked: 0,
    /** An SMS was asked for, and one was sent. */
    asked: false,
    sent: false,
  }, 'verification')
  const proved = pageState(provedBefore[name] ?? { accepted: '', proof: '' }, 'proved')
  provedBefore[name] = proved

  const loadPicture = async () => {
    const { ret, Data } = await httpVerifyCode.getImageCode(state.Guid)
    if (ret === 0) void tell(noAnswer)
    if (ret === 200 && Data) Object.assign(state, { Guid: Data.Guid, imgCode: Data.Code })
  }
  if (!state.imgCode) void loadPicture()

  let lastTap = 0
  const getNewImgCode = () => {
    if (Date.now() - lastTap < 800) return
    lastTap = Date.now()
    return loadPicture()
  }

  const refuse = (text: string) => {
    void tell(text)
    state.imgCodeTxt = ''
    return loadPicture()
  }

  const getAuthCode = async () => {
    if (countdown.time.value) return
    if (!kind.number.fits(state.mobile)) return void tell(kind.number.wrong)
    if (!state.imgCodeTxt) return void tell(txt('请输入图形验证码'))
    // The picture has served, or never came.
    if (state.Guid === NewImageCode) return refuse(txt('请输入图形验证码'))
    state.asked = true
    const refusal = await whileLoading(say(txt('正在发送验证码')), async () => {
      const { ret } = await httpVerifyCode.postImageCode({ ImageCode: state.imgCodeTxt, Guid: state.Guid })
      if (ret !== 200) return ret ? txt('图形验证码错误') : noAnswer
      proved.accepted = state.Guid
      state.Guid = NewImageCode
      return refusalOf(await httpVerifyCode.getSmsCodeByImgCode(proved.accepted, state.mobile, kind.purpose), kind.taken)
    })
    if (refusal === noAnswer) return void tell(noAnswer)
    if (refusal) return refuse(refusal)
    Object.assign(state, { sent: true, code: '', isChecked: 0 })
    countdown.start()
    void tell(txt('验证码已发送'))
  }

  const check = async () => {
    state.isChecked = 1
    const { ret, Data } = await httpVerifyCode.verifycodeSmsByImgCode({ Guid: proved.accepted, Mobile: state.mobile, VerifyCode: state.code })
    if (ret !== 200 || !Data) {
      void tell(ret ? kind.wrongCode : noAnswer)
      return false
    }
    proved.proof = Data
    state.isChecked = 2
    void tell(txt('短信验证码验证成功'))
    return true
  }

  let checking: Promise<boolean> | undefined
  /** Checks the typed SMS code. Whoever asks while a check is under way gets its outcome. */
  const verifySmsCode = () => checking ??= check().finally(() => { checking = undefined })

  return {
    kind,
    state,
    proved,
    time: countdown.time,
    tell,
    getNewImgCode,
    getAuthCode,
    verifySmsCode,
    enterCode: () => {
      if (kind.emptiesAt === undefined || state.code.length === kind.emptiesAt && !state.isChecked) state.code = ''
    },
    leaveCode: () => {
      if (!kind.checksOnLeave) return
      if (state.code) void verifySmsCode()
      else if (kind.missingCode) void tell(kind.missingCode)
    },
  }
}
