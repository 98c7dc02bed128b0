/** Sends a short message to a telephone number. */
export type SendSms = (message: { To: string, Text: string }) => void | Promise<void>

/** Exchanges WeChat's one-time sign-in code for the identity behind it; nothing when WeChat refuses the code. */
export type WeChatIdentity = (code: string) => Promise<string | undefined>

/** What the store server needs from outside. Tests and installations put their own in place. */
export interface Services {
  sendSms: SendSms
  weChatIdentity: WeChatIdentity
  /** The application key that sign-ins carry. */
  appKey: string
  /** Where uploaded files are kept. */
  uploads: string
  /** While the store server is out of service, phones are told so before they sign in. */
  maintenance: () => boolean
}
