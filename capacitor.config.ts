import type { CapacitorConfig } from '@capacitor/cli'

/** The shell in which the app goes into the phones' app stores. */
export default {
  appId: 'com.vantrel.app',
  appName: 'Vantrel',
  webDir: process.env.DIST ?? 'dist',
} satisfies CapacitorConfig
