import { md5 } from 'js-md5'

/** The form in which passwords travel: their MD5 digest in capitals. */
export const hexMD5 = (text: string) => md5(text).toUpperCase()
