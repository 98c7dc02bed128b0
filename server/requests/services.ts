/** Sends a short message to a telephone number: a shop's, or a code without which somebody can't get in. */
export type SendSms = (message: { To: string, Text: string }, kind?: 'code') => void | Promise<void>

interface WeChatPerson {
  OpenID: string
  /** Empty when WeChat does not tell it. */
  NickName: string
}

/** Exchanges WeChat's one-time sign-in code for the person behind it; nothing when WeChat refuses the code. */
type WeChatIdentity = (code: string) => Promise<WeChatPerson | undefined>

/** What the store server needs from outside. Tests and installations put their own in place. */
export interface Services {
  sendSms: SendSms
  /** Who runs this installation, as the messages name it that come from no shop. */
  company: string
  weChatIdentity: WeChatIdentity
  /** The application key that sign-ins carry. */
  appKey: string
  /** How many messages each store may send in a month. */
  smsPerMonth: number
  /** Where uploaded files are kept. */
  uploads: string
  /** While the store server is out of service, phones are told so before they sign in. */
  maintenance: () => boolean
}
