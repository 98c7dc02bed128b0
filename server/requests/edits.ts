import { isDeepStrictEqual } from 'node:util'
import { z } from 'zod'
import { refuse } from '#server/requests/replies.ts'
import { balance } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/*
 * Two people may edit the same record, each on a phone that still shows an earlier version. In a record such as a customer,
 * each of them changes only the fields that they edited. A document that somebody else has changed in the meantime is
 * refused: the user has to check it first.
 */

/** `Before` in an edit: the old values of the fields that the user changed. */
export const oldValues = z.record(z.string(), z.unknown()).optional()

type OldValues = z.infer<typeof oldValues>

/**
 * Takes the fields that the user changed from `sent`, and all others from `stored`. Older releases of the app send no
 * `before`: then all fields of `sent` count as changed.
 */
export const mergeEdit = <Fields extends object>(sent: Fields, stored: object, before: OldValues): Fields =>
  before ? { ...sent, ...Object.fromEntries(Object.entries(stored).filter(([name]) => name in sent && !(name in before))) } : sent

type JsonObject = Record<string, unknown>

export const isJsonObject = (value: unknown): value is JsonObject => typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Returns the sent fields and their old values (`Before`) from a request's body, without fields that the endpoint doesn't
 * know. Returns undefined if the endpoint or the request has no old values.
 */
export const extractEdit = (schema: z.ZodType | undefined, body: unknown): JsonObject | undefined => {
  if (!(schema instanceof z.ZodObject) || !Object.hasOwn(schema.shape, 'Before')) return undefined
  if (!isJsonObject(body) || !isJsonObject(body.Before)) return undefined
  const known = (fields: JsonObject) => Object.fromEntries(Object.entries(fields).filter(([name]) => Object.hasOwn(schema.shape, name)))
  return { ...known(body), Before: known(body.Before) }
}

/**
 * For an edit that is sent again, corrected, because its reply got lost: replaces its old values by those that the first try
 * saved. If the phone has read the record again between the two tries, the edit stays as it is.
 */
export const rebaseEdit = (edit: JsonObject, firstTry: JsonObject): JsonObject => {
  const [shown, shownFirst] = [edit, firstTry].map(({ Before, ...sent }) => ({ ...sent, ...Before as JsonObject }))
  if (!isDeepStrictEqual(shown, shownFirst)) return edit
  return {
    ...edit,
    Before: Object.fromEntries(Object.entries(firstTry).filter(([name, value]) => name !== 'Before' && !isDeepStrictEqual(value, edit[name]))),
  }
}

/**
 * The amount by which the user changed a balance. Documents change it too, so the entered balance itself can't be stored.
 * Without the old balance, nothing changes.
 */
export const typedBalanceChange = (typed: number, shown: unknown) => shown === undefined ? 0 : typed - balance.parse(shown)

/** Finds the versions of the documents that the page showed, and returns them as one text. No page sends more than a few. */
export const findShownVersions = (body: string) => body.match(/"Version":"?\d{1,15}/g)?.slice(0, 9).join() ?? ''

/**
 * Refuses to change a document that somebody else has changed since the phone read it. Earlier tries of the same submission
 * don't count as such a change. `shownVersion` is the version on the phone; 0 = the app sends none.
 */
export const checkVersionIsCurrent = ({ submission }: Pick<Call, 'submission'>, { Version }: { Version?: number }, shownVersion: number) => {
  if (shownVersion && shownVersion + (submission?.saveCount ?? 0) !== Version) refuse('单据刚被其他人修改过，请核对后再保存', -409)
}
