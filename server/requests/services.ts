/**
 * Sends a text message. `code` marks a verification code, which is sent even when stores have used up their share of the
 * day's messages.
 */
export type SendSms = (message: { To: string, Text: string }, kind?: 'code') => void | Promise<void>

interface WeChatPerson {
  OpenID: string
  /** Empty if WeChat doesn't tell it. */
  NickName: string
}

/** Exchanges WeChat's one-time sign-in code for the user's identity. Returns undefined if WeChat refuses the code. */
type WeChatIdentity = (code: string) => Promise<WeChatPerson | undefined>

/** The server's settings and its connections to other systems. Tests replace them. */
export interface Services {
  sendSms: SendSms
  /** The company that runs this server. Text messages that don't come from a shop name it as their sender. */
  company: string
  weChatIdentity: WeChatIdentity
  /** The app has to send this key to sign in. */
  appKey: string
  /** Text messages that each store may send in a month. */
  smsPerMonth: number
  /** The folder for uploaded files. */
  uploads: string
  /** While it returns true, the app says before the sign-in that the server is out of service. */
  maintenance: () => boolean
}
