export {}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Sub pages draw a floating return button. */
    isShowReturn: boolean
    /** The home screen shows its amounts. */
    openEye: boolean
    hiddenPicture: boolean
    hideStock: boolean
    /** A new sale starts unpaid. */
    defaultReceive: boolean
    /** Which customers the picker showed last: 0 all, 1 the recent ones. */
    guestHover: 0 | 1
    /** The customer lists leave out customers without debts. */
    guestSetting: boolean
    /** Where the floating contact button was left. */
    tagDistance: { x: number, y: number }
  }
}
