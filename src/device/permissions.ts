export type Permission = 'camera' | 'album'

export interface Permissions {
  /** Asks for what was not granted yet; resolves once the system's dialog is done, to whether all are granted. */
  request(...permissions: Permission[]): Promise<boolean>
  /** Opens the app's permissions in the system's settings; resolves when the person is back. */
  openSettings(): Promise<void>
}

/** A browser asks by itself when the camera opens, and pictures that a person hands over need no permission. */
export const permissions: Permissions = {
  request: async () => true,
  openSettings: async () => {},
}
