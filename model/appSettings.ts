/** What an installation sets for the app; the server hands it over with the first page. */
export interface AppSettings {
  /** Base of every server call; ends with "salesapi/". */
  API_URL: string
  /** The application key that travels with each sign-in: 32 hexadecimal digits. */
  AppKey: string
  SupportPhone: string
  /** Address of the desktop web version. */
  DesktopUrl: string
  /** Where the user agreement and the privacy policy stand; empty: the app's own pages. */
  AgreementUrl: string
  PrivacyUrl: string
  /** Whether pages offer to hand on a link to a document, and to promote goods. */
  ShowShare: boolean
  /** The company that runs this installation. */
  CompanyName: string
  /** The shop's, such as "Asia/Shanghai"; empty: the phone's own. */
  TimeZone: string
  /** The machine's own address in the shop's network, for phones; empty where the app is open at such an address already. */
  NetworkAddress: string
}

/** Whether this name means the machine itself, on whichever one it is read. */
export const isLocalhost = (host: string) => /^(localhost|127\.[\d.]+|\[::1\])$/.test(host)
