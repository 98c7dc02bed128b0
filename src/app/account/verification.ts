import type { Reply } from '#model/reply.ts'
import { NewImageCode } from '#model/user.ts'
import { useSmsCountdown } from '#src/app/account/smsCountdown.ts'
import { verificationKinds, type VerificationKind } from '#src/app/account/verificationKinds.ts'
import { useNotice } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { noReplyText, refusalReason, errorText } from '#src/datas/http.ts'
import { httpVerifyCode } from '#src/datas/user.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { smsSentText } from '#src/runtime/settings.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { txt } from '#src/utils/txt.ts'

const refusals: Partial<Record<number, string>> = txt({ [-204]: '帐号不存在', [-1]: '请求太频繁', [-100]: '请求太频繁' })

/** Why no text message was sent; undefined if it was. `numberTakenText` is the notice for a number that is already in use. */
const smsRefusal = (reply: Reply<number>, numberTakenText: string) => {
  const { ret, Data = 0 } = reply
  if (ret === 0) return noReplyText
  if (Data === -201) return refusalReason(reply) || numberTakenText
  return refusals[Data] ?? (ret === 200 ? undefined : txt('验证码发送失败'))
}

/** The last verification on each kind of page. Users who leave the page and soon return can still use the code that they have received. */
const lastProofs: Partial<Record<keyof typeof verificationKinds, { accepted: string, proof: string }>> = {}

/**
 * Verifies in two steps that a mobile number belongs to the user. First they type an image code, to get a text message
 * with a verification code. For this code, the server returns a `proof`, which the page sends with its own request.
 */
export const useVerification = (name: keyof typeof verificationKinds) => {
  const kind: VerificationKind = verificationKinds[name]
  const countdown = useSmsCountdown(kind)
  const { tell } = useNotice()

  const state = usePageState({
    mobile: '',
    /** The id of the current image code. */
    Guid: NewImageCode,
    imgCode: '',
    imgCodeTxt: '',
    code: '',
    /** 0 = not checked yet, 1 = being checked or wrong, 2 = correct. */
    isChecked: 0,
    /** A text message was requested, even if none was sent. `VerifyPage` then shows its slot, such as a link to help. */
    asked: false,
    /** A text message was sent. */
    sent: false,
  }, 'verification')
  const proved = usePageState(lastProofs[name] ?? { accepted: '', proof: '' }, 'proved')
  lastProofs[name] = proved

  const loadPicture = async () => {
    // Further image codes use the id of the first one that was accepted. So the last verification code stays valid, even if
    // a later request is refused or lost.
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
    // The image code was already used, or couldn't be loaded.
    if (state.Guid === NewImageCode) return refuse(txt('请输入图形验证码'))
    state.asked = true
    const refusal = await whileLoading(translateTxt('正在发送验证码'), async () => {
      const { ret } = await httpVerifyCode.postImageCode({ ImageCode: state.imgCodeTxt, Guid: state.Guid })
      if (ret !== 200) return ret ? txt('图形验证码错误') : noReplyText
      proved.accepted = state.Guid
      state.Guid = NewImageCode
      return smsRefusal(await httpVerifyCode.getSmsCodeByImgCode(proved.accepted, state.mobile, kind.purpose), kind.taken)
    })
    if (refusal === noReplyText) return void tell(noReplyText)
    if (refusal) return refuse(refusal)
    Object.assign(state, { sent: true, code: '', isChecked: 0 })
    countdown.start()
    void tell(smsSentText(txt('验证码已发送')))
  }

  const check = async () => {
    state.isChecked = 1
    const { ret, Data } = await httpVerifyCode.verifycodeSmsByImgCode({
      Guid: proved.accepted,
      Mobile: state.mobile,
      VerifyCode: state.code,
    })
    // The check was cancelled, or another code was sent in the meantime.
    if (state.isChecked !== 1) return false
    if (ret !== 200 || !Data) {
      void tell(ret ? kind.wrongCode : noReplyText)
      return false
    }
    proved.proof = Data
    state.isChecked = 2
    void tell(txt('短信验证码验证成功'))
    return true
  }

  let checking: Promise<boolean> | undefined
  /** Checks the entered verification code. A call during a check gets the result of that check. */
  const verifySmsCode = () => checking ??= check().finally(() => { checking = undefined })

  /** For the button that leads to the next step: returns whether the number is verified. If something is missing, a notice says so. */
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

  /**
   * For pages that set an account's number and password: verifies the number, and returns the hashed password. If something
   * is missing or wrong, a notice says so.
   */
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
