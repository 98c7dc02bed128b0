import { isDeepStrictEqual } from 'node:util'
import { z } from 'zod'
import { refuse } from '#server/requests/replies.ts'
import { balance } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/*
 * Two people edit the same thing, each on a phone that shows it as it was a while ago. Of a record
 * each writes only what he changed himself. A document that somebody else changed meanwhile has to
 * be looked at first.
 */

/** The old values of the fields that a person changed in a record. */
export const oldValues = z.record(z.string(), z.unknown()).optional()

type OldValues = z.infer<typeof oldValues>

/**
 * A record as it is to be stored: what this person changed, and all else as it stands.
 * A phone that doesn't say what changed means all of it.
 */
export const mergeEdit = <Fields extends object>(sent: Fields, stored: object, before: OldValues): Fields =>
  before ? { ...sent, ...Object.fromEntries(Object.entries(stored).filter(([name]) => name in sent && !(name in before))) } : sent

type JsonObject = Record<string, unknown>

export const isJsonObject = (value: unknown): value is JsonObject => typeof value === 'object' && value !== null && !Array.isArray(value)

/** What an edit says of the fields that its address knows; nothing where that takes no old values. */
export const extractEdit = (address: z.ZodType | undefined, sent: unknown) => {
  if (!(address instanceof z.ZodObject) || !Object.hasOwn(address.shape, 'Before')) return undefined
  if (!isJsonObject(sent) || !isJsonObject(sent.Before)) return undefined
  const known = (fields: JsonObject) => Object.fromEntries(Object.entries(fields).filter(([name]) => Object.hasOwn(address.shape, name)))
  return { ...known(sent), Before: known(sent.Before) }
}

/**
 * An edit that comes again, corrected, because its answer got lost: it counts from what its first try left. Both have to come from
 * the same copy of the record; when the phone has read it anew, the edit stands as it is.
 */
export const rebaseEdit = (now: JsonObject, first: JsonObject): JsonObject => {
  const [shown, shownFirst] = [now, first].map(({ Before, ...sent }) => ({ ...sent, ...Before as JsonObject }))
  if (!isDeepStrictEqual(shown, shownFirst)) return now
  return {
    ...now,
    Before: Object.fromEntries(Object.entries(first).filter(([name, value]) => name !== 'Before' && !isDeepStrictEqual(value, now[name]))),
  }
}

/** By how much a person changed a figure that documents move too. A phone that doesn't say what it showed changes nothing. */
export const changeSinceShown = (typed: number, shown: unknown) => shown === undefined ? 0 : typed - balance.parse(shown)

/** The versions that a page showed of what it changes, as they stand in what it sends. No page sends more than a few. */
export const shownVersions = (sent: string) => sent.match(/"Version":"?\d{1,15}/g)?.slice(0, 9).join() ?? ''

/**
 * Refuses to change a document that is no longer as the phone showed it, but for what the same entry did to it;
 * 0 comes from phones that don't tell.
 */
export const checkVersion = ({ submission }: Pick<Call, 'submission'>, { Version }: { Version?: number }, seen: number) => {
  if (seen && seen + (submission?.saveCount ?? 0) !== Version) refuse('单据刚被其他人修改过，请核对后再保存', -409)
}
