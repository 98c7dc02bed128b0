import { join, resolve } from 'node:path'
import type { AppSettings } from '#model/settings.ts'

const env = process.env

/** Everything that an installation can set, with its default. */
export const port = Number(env.PORT || 8080)
export const dataDir = resolve(env.DATA_DIR || 'data')
export const webDir = resolve(env.DIST || 'dist')
export const uploadsDir = join(dataDir, 'uploadfile')
/** One value for app and server. */
export const appKey = env.APP_KEY || '0'.repeat(32)
export const smsPerMonth = Number(env.SMS_PER_MONTH || 500)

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
})
