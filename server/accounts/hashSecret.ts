import { createHash } from 'node:crypto'

/** Sign-in tokens and phones' secrets are stored only as this hash, so that nobody can use them if they read the database. */
export const hashSecret = (secret: string) => createHash('sha256').update(secret).digest('hex')
