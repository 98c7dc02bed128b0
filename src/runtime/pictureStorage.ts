import { newID } from '#src/utils/newID.ts'

/*
 * Pictures that were taken but not stored yet are by far the largest that people enter. Writing them takes a slow phone longer than a
 * pause in typing: each has a place of its own in the tab's storage, and is written once.
 */

const prefix = 'vantrel.picture.'
/** The place of each. */
const keyByPicture = new Map<string, string>()

export const isPicture = (value: unknown): value is string => typeof value === 'string' && value.startsWith('data:')

const storePicture = (picture: string) => {
  const known = keyByPicture.get(picture)
  if (known) return known
  const place = prefix + newID()
  sessionStorage.setItem(place, picture)
  keyByPicture.set(picture, place)
  return place
}

/** Writes a record whose pictures are kept beside it; those of no record any more go. */
export const stringifyWithoutPictures = (record: object) => {
  const used = new Set<string>()
  const text = JSON.stringify(record, (_key, value) => {
    if (!isPicture(value)) return value
    const place = storePicture(value)
    used.add(place)
    return place
  })
  for (const [picture, place] of keyByPicture) {
    if (used.has(place)) continue
    sessionStorage.removeItem(place)
    keyByPicture.delete(picture)
  }
  return text
}

/** Reads what `stringifyWithoutPictures` has written. */
export const parseWithPictures = (text: string) => JSON.parse(text, (_key, value) => {
  if (typeof value !== 'string' || !value.startsWith(prefix)) return value
  const picture = sessionStorage.getItem(value) ?? ''
  if (picture) keyByPicture.set(picture, value)
  return picture
})

/** Takes a stored picture that is gone out of all that a page holds: it would still be drawn, and be refused each time. */
export const dropPicture = (record: object, path: string) => {
  const isOther = (each: unknown) => each !== path
  for (const [name, value] of Object.entries(record)) {
    if (Array.isArray(value) && value.includes(path)) {
      Object.assign(record, { [name]: value.filter(isOther) })
    } else if (typeof value === 'string' && value.includes(path)) {
      Object.assign(record, { [name]: value.split(';').filter(isOther).join(';') })
    } else if (typeof value === 'object' && value) {
      dropPicture(value, path)
    }
  }
}
