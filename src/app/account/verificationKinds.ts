import { isMobile } from '#model/mobileNumber.ts'
import type { TextKind } from '#model/textLimits.ts'
import type { SmsPurpose } from '#model/user.ts'
import { storage } from '#src/runtime/storage.ts'
import { checkPhoneNumber, mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** How the pages on which users verify a mobile number differ. */
export interface VerificationKind {
  purpose: SmsPurpose
  number: { maxlength: TextKind, isValid: (mobile: string) => boolean, wrong: string }
  /** The hints in the empty fields. */
  placeholders: { mobile: string, imgCodeTxt: string, code: string }
  /** The text of the button that requests a verification code. */
  ask: string
  /** The same button's text while the countdown runs, with the seconds in `{}`. */
  wait: string
  /** The notice if the number already has an account, or the account already has a number. */
  taken: string
  wrongCode: string
  /** The verification code is checked as soon as the user leaves its field. Otherwise the page decides when. */
  checksOnLeave?: boolean
  /** The notice if the user leaves the code's field empty, or continues without a code. */
  missingCode?: string
  /**
   * When the user enters the code's field, it is cleared if it has an unchecked code of this length. Without a length, it
   * is always cleared.
   */
  clearsAtLength?: number
  /** Continues a countdown that began on another page. */
  resumes: boolean
}

const defaultKind: Omit<VerificationKind, 'purpose'> = {
  number: { maxlength: 'anyPhone', isValid: checkPhoneNumber, wrong: txt('请输入正确的手机号码') },
  placeholders: txt({ mobile: '请输入手机号', imgCodeTxt: '请输入图形验证码', code: '请输入短信验证码' }),
  ask: txt('获取短信验证码'),
  wait: txt('{}获取短信验证码'),
  taken: txt('账号已注册'),
  wrongCode: txt('短信验证码错误'),
  resumes: true,
}

const bindMobile: VerificationKind = {
  ...defaultKind,
  purpose: 1,
  number: { maxlength: 'mobile', isValid: isMobile, wrong: txt('请输入正确的手机号') },
  placeholders: txt({ mobile: '输入手机号码', imgCodeTxt: '输入图形验证码', code: '输入短信验证码' }),
  ask: txt('获取验证码'),
  wait: txt('{}后重新获取'),
  taken: txt('该手机号码已被绑定'),
  wrongCode: txt('短信验证码错误,请重新输入'),
  missingCode: txt('请输入短信验证码'),
  checksOnLeave: true,
  resumes: false,
}

export const verificationKinds = {
  register: { ...defaultKind, purpose: 1, checksOnLeave: true, clearsAtLength: 4 },
  recover: { ...defaultKind, purpose: 2, missingCode: txt('请输入验证码'), clearsAtLength: 6 },
  cancelAccount: { ...defaultKind, purpose: 2, missingCode: txt('请输入验证码'), clearsAtLength: 6 },
  takeDownStore: {
    ...defaultKind,
    purpose: 2,
    // Owners verify the number of their account, even if it isn't a valid mobile number.
    number: { maxlength: 'anyPhone', isValid: mobile => mayKeepMobile(mobile, storage.get('loginInfo')?.Mobile), wrong: txt('请输入正确手机号') },
    placeholders: txt({ mobile: '手机号码', imgCodeTxt: '输入图形验证码', code: '输入短信验证码' }),
    ask: txt('获取验证码'),
    wait: txt('{}获取验证码'),
    missingCode: txt('请输入短信验证码'),
    resumes: false,
  },
  bindMobile,
  bindVisitor: { ...bindMobile, ask: txt('获取短信验证码') },
} satisfies Record<string, VerificationKind>
