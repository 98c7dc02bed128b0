import { md5 } from 'js-md5'

/** The MD5 digest in upper case: passwords are sent in this form. */
export const hexMD5 = (text: string) => md5(text).toUpperCase()
