import type { Reply } from '#model/reply.ts'
import { NewImageCode } from '#model/user.ts'
import { useSmsCountdown } from '#src/app/account/smsCountdown.ts'
import { verificationKinds, type VerificationKind } from '#src/app/account/verificationKinds.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { noAnswer, refusalReason, errorText } from '#src/datas/http.ts'
import { httpVerifyCode } from '#src/datas/user.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { txt } from '#src/utils/txt.ts'

const refusals: Partial<Record<number, string>> = txt({ [-204]: '帐号不存在', [-1]: '请求太频繁', [-100]: '请求太频繁' })

/** Why no SMS was sent; nothing when one is on its way. */
const refusalOf = (reply: Reply<number>, taken: string) => {
  const { ret, Data = 0 } = reply
  if (ret === 0) return noAnswer
  if (Data === -201) return refusalReason(reply) || taken
  return refusals[Data] ?? (ret === 200 ? undefined : txt('验证码发送失败'))
}

/** What was proved last on each kind of page: whoever comes back within the minute can still type the code that arrived. */
const lastProofs: Partial<Record<keyof typeof verificationKinds, { accepted: string, proof: string }>> = {}

/**
 * Proves in two steps that a number is the person's own: the code in a picture is good for one SMS, and the code of
 * the SMS for the proof that the page's own request carries.
 */
export const useVerification = (name: keyof typeof verificationKinds) => {
  const kind: VerificationKind = verificationKinds[name]
  const countdown = useSmsCountdown(kind)
  const { tell } = useFormSubmit()

  const state = usePageState({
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
  const proved = usePageState(lastProofs[name] ?? { accepted: '', proof: '' }, 'proved')
  lastProofs[name] = proved

  const loadPicture = async () => {
    // All pictures go by the name of the first that served, and so do the codes:
    // the last one sent stays good, whatever is refused or lost after it.
    const reply = await httpVerifyCode.getImageCode(proved.accepted || state.Guid)
    if (reply.Data) Object.assign(state, { Guid: reply.Data.Guid, imgCode: reply.Data.Code })
    else void tell(errorText(reply))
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
    if (!kind.number.isValid(state.mobile)) return void tell(kind.number.wrong)
    if (!state.imgCodeTxt) return void tell(txt('请输入图形验证码'))
    // The picture has served, or never came.
    if (state.Guid === NewImageCode) return refuse(txt('请输入图形验证码'))
    state.asked = true
    const refusal = await whileLoading(translateTxt('正在发送验证码'), async () => {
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
    const { ret, Data } = await httpVerifyCode.verifycodeSmsByImgCode({
      Guid: proved.accepted,
      Mobile: state.mobile,
      VerifyCode: state.code,
    })
    // It was given up meanwhile, or another code was sent.
    if (state.isChecked !== 1) return false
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

  /** What the button does that leads on: answers whether the number is proved, and says what is missing. */
  const prove = async () => {
    const missing = kind.number.isValid(state.mobile)
      ? !state.imgCodeTxt ? txt('请输入图形验证码') : !state.code && kind.missingCode
      : kind.number.wrong
    if (!missing) return verifySmsCode()
    void tell(missing)
    return false
  }

  const findMissingInput = (password: string) => {
    if (!kind.number.isValid(state.mobile)) return kind.number.wrong
    if (!state.code) return txt('请输入短信验证码')
    if (password.length < 6) return txt('请输入6位以上长度的密码')
    if (password.length > 16) return txt('密码最少为6位，最多为16位')
  }

  /** For pages that give an account a number and a password: answers the password's digest once all is in order. */
  const proveFor = async (password: string) => {
    const missing = findMissingInput(password)
    if (missing) void tell(missing)
    else if (state.isChecked === 2 || await verifySmsCode()) return hexMD5(password)
  }

  return {
    kind,
    state,
    proved,
    proveFor,
    time: countdown.time,
    tell,
    getNewImgCode,
    getAuthCode,
    verifySmsCode,
    prove,
    enterCode: () => {
      if (kind.clearsAtLength === undefined || state.code.length === kind.clearsAtLength && !state.isChecked) state.code = ''
    },
    leaveCode: () => {
      if (!kind.checksOnLeave) return
      if (state.code) void verifySmsCode()
      else if (kind.missingCode) void tell(kind.missingCode)
    },
  }
}
