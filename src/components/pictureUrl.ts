import { settings } from '#src/runtime/settings.ts'

/** Where a picture can be read: records hold a path on the server, pictures just taken are data addresses. */
export const pictureUrl = (path: string) => /^[a-z]+:/i.test(path) ? path : settings.API_URL + path.replace(/^\//, '')
