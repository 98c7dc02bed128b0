interface WeChatProfile {
  nickName: string
  avatarUrl: string
}

export interface WeChat {
  isAvailable(): Promise<boolean>
  /** A code with which the user can sign in once; `undefined` if they refuse. */
  signInCode(): Promise<string | undefined>
  profile(): Promise<WeChatProfile | undefined>
  /**
   * Opens a chat with the support, which sees the app's name (`source`) and a card with `title`.
   * Resolves to whether the chat opened.
   */
  openSupport(conversation: { source: string, title: string }): Promise<boolean>
}

/** A browser has none of these functions, since only the WeChat app can confirm who the user is. */
export const wechat: WeChat = {
  isAvailable: async () => false,
  signInCode: async () => undefined,
  profile: async () => undefined,
  openSupport: async () => false,
}
