import { join, resolve } from 'node:path'
import type { AppSettings } from '#model/settings.ts'

const env = process.env

/** Machines in data centres run in UTC, where a shop's day would begin at eight in the morning. */
const machineZone = () => {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  return /^(Etc\/.*|UTC|GMT)?$/.test(zone) ? 'Asia/Shanghai' : zone
}
// Decides every day that the server works out, and also what SQLite calls local.
env.TZ ||= machineZone()

/** Everything that an installation can set, with its default. */
export const port = Number(env.PORT || 8080)
export const dataDir = resolve(env.DATA_DIR || 'data')
export const webDir = resolve(env.DIST || 'dist')
export const uploadsDir = join(dataDir, 'uploadfile')
/** The certificate and key with which the server speaks https. */
export const tlsFiles = env.TLS_CERT || env.TLS_KEY ? { cert: env.TLS_CERT ?? '', key: env.TLS_KEY ?? '' } : undefined
/** The addresses of reverse proxies, joined by ",": they say where a request comes from. */
export const trustProxy = env.TRUST_PROXY || undefined
/** One value for app and server. */
export const appKey = env.APP_KEY || '0'.repeat(32)
export const smsPerMonth = Number(env.SMS_PER_MONTH || 500)
/** The same for all stores and strangers together. */
export const smsPerDay = Number(env.SMS_PER_DAY || 5000)
/** The address or the program that takes messages on. */
export const smsGateway = env.SMS_GATEWAY

/** An empty server starts with a demo store; nothing = with none. */
export const demo = env.DEMO === 'off' ? undefined : { mobile: env.DEMO_MOBILE || '13800138000', password: env.DEMO_PASSWORD }

/** Settings that travel to the app; what is not set keeps the app's own default. */
export const appSettings = (): Partial<AppSettings> => ({
  AppKey: appKey,
  API_URL: env.API_URL,
  SupportPhone: env.SUPPORT_PHONE,
  DesktopUrl: env.DESKTOP_URL,
  AgreementUrl: env.AGREEMENT_URL,
  PrivacyUrl: env.PRIVACY_URL,
  CompanyName: env.COMPANY_NAME,
  ShowShare: env.SHOW_SHARE === 'on',
  TimeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
})
