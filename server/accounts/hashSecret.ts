import { createHash } from 'node:crypto'

/** What is kept of a sign-in token, or of the secret by which a phone is known: the database holds none that could be used. */
export const hashSecret = (secret: string) => createHash('sha256').update(secret).digest('hex')
