import { createHash } from 'node:crypto'

/** Sign-in tokens and phones' secrets are stored only as this hash, so that nobody who reads the database can use them. */
export const hashSecret = (secret: string) => createHash('sha256').update(secret).digest('hex')
