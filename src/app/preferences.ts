export {}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Sub pages draw a floating return button. */
    isShowReturn: boolean
    /** The home screen shows its amounts. */
    openEye: boolean
    hiddenPicture: boolean
    /** Goods lists leave out what is not in stock, and what keeps no stock. */
    hideStock: boolean
    zeroStock: boolean
    /** Goods lists hold what is no longer sold. */
    showProductStatus: boolean
    /** The goods list opens with its categories. */
    defaultSelectedType: boolean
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
