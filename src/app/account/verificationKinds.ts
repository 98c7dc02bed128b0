import { isMobile } from '#model/mobileNumber.ts'
import type { TextKind } from '#model/textLimits.ts'
import type { SmsPurpose } from '#model/user.ts'
import { storage } from '#src/runtime/storage.ts'
import { checkPhoneNumber, mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** What differs between the pages on which people prove that a mobile number is theirs. */
export interface VerificationKind {
  purpose: SmsPurpose
  number: { maxlength: TextKind, isValid: (mobile: string) => boolean, wrong: string }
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
  /** What the person hears who leaves that field empty, or goes on without a code. */
  missingCode?: string
  /** Entering the field empties it of a code with this length that was never checked; without a length, of any. */
  clearsAtLength?: number
  /** Takes up a countdown that another page began. */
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
    // The owner proves the number of his account, whatever it looks like.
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
