export type Permission = 'camera' | 'album'

export interface Permissions {
  /** Asks the user for permissions that aren't granted yet. Resolves to whether all are granted. */
  request(...permissions: Permission[]): Promise<boolean>
  /** Opens the app's permissions in the phone's settings. Resolves when the user comes back. */
  openSettings(): Promise<void>
}

/** Browsers ask by themselves when the camera opens, and need no permission for pictures that the user chooses. */
export const permissions: Permissions = {
  request: async () => true,
  openSettings: async () => {},
}
