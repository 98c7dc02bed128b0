import { newID } from '#src/utils/newID.ts'

/*
 * Pictures that are added but not saved yet are by far the largest input. A slow phone takes longer to write them than users
 * pause while typing. So each picture is written only once, under its own key in the tab's storage.
 */

const prefix = 'vantrel.picture.'
const keyByPicture = new Map<string, string>()

export const isPicture = (value: unknown): value is string => typeof value === 'string' && value.startsWith('data:')

const storePicture = (picture: string) => {
  const knownKey = keyByPicture.get(picture)
  if (knownKey) return knownKey
  const key = prefix + newID()
  sessionStorage.setItem(key, picture)
  keyByPicture.set(picture, key)
  return key
}

/**
 * Stores the record's pictures separately and returns its JSON with their keys. Stored pictures that are no longer in the
 * record are deleted.
 */
export const storePicturesAndStringify = (record: object) => {
  const used = new Set<string>()
  const text = JSON.stringify(record, (_key, value) => {
    if (!isPicture(value)) return value
    const key = storePicture(value)
    used.add(key)
    return key
  })
  for (const [picture, key] of keyByPicture) {
    if (used.has(key)) continue
    sessionStorage.removeItem(key)
    keyByPicture.delete(picture)
  }
  return text
}

/** Reads what `storePicturesAndStringify` has written. */
export const parseWithStoredPictures = (text: string) => JSON.parse(text, (_key, value) => {
  if (typeof value !== 'string' || !value.startsWith(prefix)) return value
  const picture = sessionStorage.getItem(value) ?? ''
  if (picture) keyByPicture.set(picture, value)
  return picture
})

/**
 * Removes a picture that the server no longer has from a page's state. Otherwise the page would still show it, and each attempt to
 * save would be refused.
 */
export const removePictureFromRecord = (record: object, picturePath: string) => {
  const isOther = (each: unknown) => each !== picturePath
  for (const [name, value] of Object.entries(record)) {
    if (Array.isArray(value) && value.includes(picturePath)) {
      Object.assign(record, { [name]: value.filter(isOther) })
    } else if (typeof value === 'string' && value.includes(picturePath)) {
      Object.assign(record, { [name]: value.split(';').filter(isOther).join(';') })
    } else if (typeof value === 'object' && value) {
      removePictureFromRecord(value, picturePath)
    }
  }
}
