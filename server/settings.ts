import { isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import { join, resolve } from 'node:path'
import type { AppSettings } from '#model/appSettings.ts'

const env = process.env

/**
 * Ends a start with the name of the setting that can't be used: with a default in its place,
 * a shop would run otherwise than its owner thinks.
 */
const reject = (name: string, why: string): never => {
  console.error(`Vantrel can't use ${name}=${env[name] ?? ''}: ${why}`)
  return process.exit(1)
}

const whole = (name: string, usual: number) => {
  const figure = Number(env[name] || usual)
  return Number.isInteger(figure) && figure >= 0 ? figure : reject(name, 'it takes a whole number')
}

/** Whether the server's own clock shows the time of the zone: it reads names that it doesn't know as UTC. */
const isZone = (timeZone: string) => {
  const now = new Date()
  try {
    return Number(now.toLocaleString('en', { timeZone, hour: 'numeric', hourCycle: 'h23' })) === now.getHours()
  } catch {
    return false
  }
}

/** Machines in data centres run in UTC, where a shop's day would begin at eight in the morning. */
const machineZone = () => {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  return /^(Etc\/.*|UTC|GMT)?$/.test(zone) ? 'Asia/Shanghai' : zone
}
/** Nothing where nobody chose a zone: an app that is built somewhere else must not keep the builder's. */
export const chosenZone = env.TZ || undefined
// Windows takes CST for the time of Chicago.
if (chosenZone && (chosenZone === 'CST' || !isZone(chosenZone))) reject('TZ', 'there is no such time zone; all of China has Asia/Shanghai')
// Decides every day that the server works out.
env.TZ ||= machineZone()

/** Everything that an installation can set, with its default. */
export const port = whole('PORT', 8080)
export const dataDir = resolve(env.DATA_DIR || 'data')
export const webDir = resolve(env.DIST || 'dist')
export const uploadsDir = join(dataDir, 'uploadfile')
for (const [name, other] of [['TLS_CERT', 'TLS_KEY'], ['TLS_KEY', 'TLS_CERT']] as const) {
  if (env[name] && !env[other]) reject(other, `${name} needs it`)
}
/** The certificate and key with which the server speaks https. */
export const tlsFiles = env.TLS_CERT || env.TLS_KEY ? { cert: env.TLS_CERT ?? '', key: env.TLS_KEY ?? '' } : undefined
/** The addresses of reverse proxies, joined by ",": they say where a request comes from. */
export const trustProxy = env.TRUST_PROXY || undefined
const isProxy = (address: string) =>
  /^(loopback|linklocal|uniquelocal)$/.test(address) || isIP(address.split('/')[0] ?? '') > 0
if (trustProxy?.split(',').some(address => !isProxy(address.trim()))) reject('TRUST_PROXY', 'it takes addresses, such as 127.0.0.1')
const logLevels = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent']
if (env.LOG_LEVEL && !logLevels.includes(env.LOG_LEVEL)) reject('LOG_LEVEL', `it takes one of ${logLevels.join(', ')}`)
/** One value for app and server. */
export const appKey = env.APP_KEY || '0'.repeat(32)
export const smsPerMonth = whole('SMS_PER_MONTH', 500)
/** The same for all stores and strangers together. */
export const smsPerDay = whole('SMS_PER_DAY', 5000)
/** The address or the program that takes messages on. */
export const smsGateway = env.SMS_GATEWAY

/** Who runs this installation. */
export const company = env.COMPANY_NAME || 'Vantrel'

/** An empty server starts with a demo store; nothing = with none. */
export const demo = /^(off|no|false|0)$/i.test(env.DEMO ?? '')
  ? undefined
  : { mobile: env.DEMO_MOBILE || '13800138000', password: env.DEMO_PASSWORD }

/** Where phones in the shop's network find this machine. */
export const networkAddresses = () => Object.values(networkInterfaces())
  .flatMap((found = []) => found)
  .filter(({ family, internal }) => family === 'IPv4' && !internal)
  .map(({ address }) => address)

/** Settings that travel to the app; what is not set keeps the app's own default. */
export const appSettings = (): Partial<AppSettings> => ({
  AppKey: appKey,
  API_URL: env.API_URL,
  SupportPhone: env.SUPPORT_PHONE,
  DesktopUrl: env.DESKTOP_URL,
  AgreementUrl: env.AGREEMENT_URL,
  PrivacyUrl: env.PRIVACY_URL,
  CompanyName: company,
  ShowShare: env.SHOW_SHARE === 'on',
  TimeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  // Asked for with each start of the app: many networks give out other addresses after a while.
  get NetworkAddress() { return networkAddresses()[0] },
})
