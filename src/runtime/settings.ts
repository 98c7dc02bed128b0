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
  ShowShare: false,
  TimeZone: '',
  NetworkAddress: '',
}

/** The store server writes the installation's settings into the page that starts the app. */
const installationSettings = (): Partial<AppSettings> => {
  try {
    return JSON.parse(document.getElementById('settings')?.textContent ?? '{}')
  } catch {
    return {}
  }
}

const absolute = (address: string) => new URL(address, document.baseURI).href

const read = (): AppSettings => {
  const settings = { ...defaults, ...installationSettings() }
  return { ...settings, API_URL: absolute(settings.API_URL) }
}

export const settings: AppSettings = typeof document === 'undefined' ? defaults : read()
setShopTimeZone(settings.TimeZone)

/** An address beside the store server, for others to open: under `localhost` they would look for it on their own phone. */
export const publicUrl = (path: string) => {
  const link = new URL(`../${path}`, settings.API_URL)
  if (settings.NetworkAddress && isLocalhost(link.hostname)) link.hostname = settings.NetworkAddress
  return link.href
}

/** The version that pages show. It has its own count: that of the package in `package.json` may be another. */
export const Version = 'v3.12.10'
export const Title = txt('Vantrel进销存')
/** What a shared link to the app says. */
export const ForwardTitle = asWritten('简洁实用的进销存CRM系统')
/** Whether pages offer to print a document. */
export const ShowPrint: boolean = true
export const { ShowShare } = settings
export const PageSize = 20
/** Asks a paged list for all its rows. */
export const MaxPageSize = 1000
export const requestTimeout = 20_000
/** Files are given longer, either way. */
export const fileTimeout = 60_000
