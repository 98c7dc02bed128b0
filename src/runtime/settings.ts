import { isLocalhost, type AppSettings } from '#model/appSettings.ts'
import { setShopTimeZone } from '#src/utils/dates.ts'
import { asWritten, txt } from '#src/utils/txt.ts'

const defaults: AppSettings = {
  API_URL: 'salesapi/',
  AppKey: '0'.repeat(32),
  SupportPhone: '400-000-0000',
  DesktopUrl: '',
  AgreementUrl: '',
  PrivacyUrl: '',
  CompanyName: 'Vantrel',
  HasSmsGateway: true,
  ShowShare: false,
  TimeZone: '',
  NetworkAddress: '',
}

/** The store server writes these settings into the app's HTML page. */
const readInstallationSettings = (): Partial<AppSettings> => {
  try {
    return JSON.parse(document.getElementById('settings')?.textContent ?? '{}')
  } catch {
    return {}
  }
}

const toAbsoluteUrl = (address: string) => new URL(address, document.baseURI).href

const readInstallationSettingsOrDefaults = (): AppSettings => {
  const settings = { ...defaults, ...readInstallationSettings() }
  return { ...settings, API_URL: toAbsoluteUrl(settings.API_URL) }
}

export const settings: AppSettings = typeof document === 'undefined' ? defaults : readInstallationSettingsOrDefaults()
setShopTimeZone(settings.TimeZone)

/** URL on the store server that also works on other phones. With `localhost` they would look for the page on themselves. */
export const urlForOtherPhones = (path: string) => {
  const link = new URL(`../${path}`, settings.API_URL)
  if (settings.NetworkAddress && isLocalhost(link.hostname)) link.hostname = settings.NetworkAddress
  return link.href
}

export const noSmsText = txt('尚未开通短信服务，短信保存在服务器上')

/** What to tell users when a text message was sent. Without a gateway it never reaches a phone, so they read where to find it. */
export const smsSentText = (text: string) => settings.HasSmsGateway ? text : noSmsText

/** The app's version as pages show it. The one in `package.json` is counted separately. */
export const Version = 'v3.12.10'
export const Title = txt('Vantrel进销存')
/** Text of a shared link to the app. */
export const ForwardTitle = asWritten('简洁实用的进销存CRM系统')
/** Whether pages offer to print a document. */
export const ShowPrint: boolean = true
export const { ShowShare } = settings
export const PageSize = 20
/** The most rows that the app requests at once. */
export const MaxPageSize = 1000
export const requestTimeout = 20_000
/** In milliseconds, for uploading or downloading a file. */
export const fileTimeout = 60_000
