/**
 * The reason to refuse a request from a page whose store is no longer the caller's current one, or whose data were erased or
 * restored. Phones recognise the refusal by this text, so it must never change.
 */
export const storeSwitchedText = '门店已切换，请重新选择门店'
