/** Settings of one installation. The server writes them into the page that starts the app. */
export interface AppSettings {
  /** Base URL of all server requests; ends with "salesapi/". */
  API_URL: string
  /** 32 hexadecimal digits, sent with each sign-in. */
  AppKey: string
  SupportPhone: string
  /** URL of the web version for computers. */
  DesktopUrl: string
  /** URLs of the user agreement and the privacy policy; empty = the app's own pages. */
  AgreementUrl: string
  PrivacyUrl: string
  /** Whether text messages are really sent. If not, the server keeps them. */
  HasSmsGateway: boolean
  /** Whether pages offer to share a link to a document, and to promote products. */
  ShowShare: boolean
  /** The company that runs this installation. */
  CompanyName: string
  /** The shop's time zone, such as "Asia/Shanghai"; empty = the phone's. */
  TimeZone: string
  /** The server's address in the shop's network. Set only if the app was opened at localhost: links for other phones need it. */
  NetworkAddress: string
}

export const isLocalhost = (host: string) => /^(localhost|127\.[\d.]+|\[::1\])$/.test(host)
