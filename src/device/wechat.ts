interface WeChatProfile {
  nickName: string
  avatarUrl: string
}

export interface WeChat {
  isAvailable(): Promise<boolean>
  /** A code that signs the person in, once; nothing when they refused. */
  signInCode(): Promise<string | undefined>
  profile(): Promise<WeChatProfile | undefined>
  /** Opens a conversation with the support, which reads where it comes from and a card with a title; resolves to whether it opened. */
  openSupport(conversation: { source: string, title: string }): Promise<boolean>
}

/** Only the WeChat app can vouch for a person: a browser has none of this. */
export const wechat: WeChat = {
  isAvailable: async () => false,
  signInCode: async () => undefined,
  profile: async () => undefined,
  openSupport: async () => false,
}
