import { isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import { join, resolve } from 'node:path'
import type { AppSettings } from '#model/appSettings.ts'

const env = process.env

/**
 * Stops the server from starting: with the default in place of a wrong value, the shop would run differently from what its
 * owner has set.
 */
const exitWithSettingError = (name: string, why: string): never => {
  console.error(`Vantrel can't use ${name}=${env[name] ?? ''}: ${why}`)
  return process.exit(1)
}

const readWholeNumber = (name: string, defaultValue: number) => {
  const value = Number(env[name] || defaultValue)
  return Number.isInteger(value) && value >= 0 ? value : exitWithSettingError(name, 'it takes a whole number')
}

/** Whether the server's clock really follows this time zone: with a name that it doesn't know, it shows UTC. */
const isServerTimeZone = (timeZone: string) => {
  const now = new Date()
  try {
    return Number(now.toLocaleString('en', { timeZone, hour: 'numeric', hourCycle: 'h23' })) === now.getHours()
  } catch {
    return false
  }
}

/** Machines in data centres run in UTC, where a shop's day would begin at 8 in the morning, so they get Chinese time. */
const findMachineTimeZone = () => {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  return /^(Etc\/.*|UTC|GMT)?$/.test(zone) ? 'Asia/Shanghai' : zone
}
/** Undefined if no time zone is set: an app that is built for another machine must not get the time zone of this one. */
export const chosenZone = env.TZ || undefined
// CST is refused because Windows takes it for the time of Chicago.
if (chosenZone && (chosenZone === 'CST' || !isServerTimeZone(chosenZone))) exitWithSettingError('TZ', 'there is no such time zone; all of China has Asia/Shanghai')
// All days and times that the server calculates are in this time zone.
env.TZ ||= findMachineTimeZone()

export const port = readWholeNumber('PORT', 8080)
export const dataDir = resolve(env.DATA_DIR || 'data')
export const webDir = resolve(env.DIST || 'dist')
export const uploadsDir = join(dataDir, 'uploadfile')
for (const [name, other] of [['TLS_CERT', 'TLS_KEY'], ['TLS_KEY', 'TLS_CERT']] as const) {
  if (env[name] && !env[other]) exitWithSettingError(other, `${name} needs it`)
}
/** Paths of the certificate and the key for HTTPS. */
export const tlsFiles = env.TLS_CERT || env.TLS_KEY ? { cert: env.TLS_CERT ?? '', key: env.TLS_KEY ?? '' } : undefined
/**
 * IP addresses of reverse proxies, separated by commas. The server believes only these when they say from which address a
 * request comes.
 */
export const trustProxy = env.TRUST_PROXY || undefined
const isValidProxyAddress = (address: string) =>
  /^(loopback|linklocal|uniquelocal)$/.test(address) || isIP(address.split('/')[0] ?? '') > 0
if (trustProxy?.split(',').some(address => !isValidProxyAddress(address.trim()))) exitWithSettingError('TRUST_PROXY', 'it takes addresses, such as 127.0.0.1')
const logLevels = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent']
if (env.LOG_LEVEL && !logLevels.includes(env.LOG_LEVEL)) exitWithSettingError('LOG_LEVEL', `it takes one of ${logLevels.join(', ')}`)
/** The key that the app must send when people sign in. */
export const appKey = env.APP_KEY || '0'.repeat(32)
export const smsPerMonth = readWholeNumber('SMS_PER_MONTH', 500)
/** The limit for all stores and verification codes together. */
export const smsPerDay = readWholeNumber('SMS_PER_DAY', 5000)
/** The URL or the program that sends the text messages. */
export const smsGateway = env.SMS_GATEWAY

/** The company that runs this installation. */
export const company = env.COMPANY_NAME || 'Vantrel'

/** The account that signs in to the demo store, with which an empty server starts. Undefined = no demo store. */
export const demo = /^(off|no|false|0)$/i.test(env.DEMO ?? '')
  ? undefined
  : { mobile: env.DEMO_MOBILE || '13800138000', password: env.DEMO_PASSWORD }

/** IP addresses at which phones in the shop's network reach this machine. */
export const findLocalIPAddresses = () => Object.values(networkInterfaces())
  .flatMap((found = []) => found)
  .filter(({ family, internal }) => family === 'IPv4' && !internal)
  .map(({ address }) => address)

/** Settings that the server sends to the app. For those that aren't set, the app has its own defaults. */
export const appSettings = (): Partial<AppSettings> => ({
  AppKey: appKey,
  API_URL: env.API_URL,
  SupportPhone: env.SUPPORT_PHONE,
  DesktopUrl: env.DESKTOP_URL,
  AgreementUrl: env.AGREEMENT_URL,
  PrivacyUrl: env.PRIVACY_URL,
  CompanyName: company,
  // With `API_URL`, another server sends the messages.
  HasSmsGateway: Boolean(smsGateway || env.API_URL),
  ShowShare: env.SHOW_SHARE === 'on',
  TimeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  // Read again at each start of the app, since many networks change the machine's IP address from time to time.
  get NetworkAddress() { return findLocalIPAddresses()[0] },
})
