import { settings } from '#src/runtime/settings.ts'

/** The URL of a picture. Records hold a path on the server. Pictures that were just taken already are URLs with their data. */
export const pictureUrl = (path: string) => /^[a-z]+:/i.test(path) ? path : settings.API_URL + path.replace(/^\//, '')
