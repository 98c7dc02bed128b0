import { isDone, type Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { refusedField } from '#src/app/textLimits.ts'
import { asEntry, noAnswer, reasonOf } from '#src/datas/http.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'
import { isOnTop, navigateBack, pages, pageState, usePage, type Page } from '#src/runtime/pages.ts'
import { useToast } from '#src/runtime/toast.ts'
import { newRequestID } from '#src/utils/requestID.ts'
import { txt } from '#src/utils/written.ts'

/** Whether the person holds a right; says so when not. */
export const mayChange = (right: number) => {
  if (may(right)) return true
  showNoPermission()
  return false
}

/** Sends something and answers the reply. */
export type Ask = <T>(call: () => Promise<Reply<T>>) => Promise<Reply<T>>

/** What is sent under a name of its own, which stays until the server has taken it. */
export interface Sent {
  /** No answer came: it may be saved. */
  isUnanswered?: boolean
}

/** Keeps in mind with what was sent whether it may be saved without anybody knowing. A later refusal doesn't tell. */
export const heard = (sent: Sent, reply: Reply) => {
  if (!reply.ret) sent.isUnanswered = true
  else if (isDone(reply)) sent.isUnanswered = false
}

/** What was on its way when the app ended got no answer either. */
export const rememberSent = ({ begun }: Page, sent: Sent[]) => {
  if (begun === 'sent') for (const each of sent) each.isUnanswered = true
}

/**
 * Whether a page comes back of which nothing was sent: what stands there gets a name of its own, since a copied tab holds it too. What
 * was sent keeps its name, by which the server knows it again.
 */
export const isUnsent = ({ restored, begun }: Page) => restored && begun !== 'sent'

interface EntryOptions {
  /** All that the page sends, where it gives the names itself: several forms side by side. */
  forms?: () => Sent[]
  /** Shows anew what somebody else has saved since it was read. */
  overtake?: () => Promise<unknown>
  /** Reads anew what a refusal may have come from. While something may be saved without an answer nothing is read: it is sent again as it was. */
  refused?: () => Promise<unknown>
  /** What is said where no answer came. */
  unanswered?: string
}

/** What all pages do alike on which something is entered: speak, send it once, go on. */
export const useEntry = ({ overtake, refused, forms, unanswered = noAnswer }: EntryOptions = {}) => {
  const page = usePage()
  const toast = useToast()
  const newEntry = (): Sent & { name: string } => ({ name: newRequestID(), isUnanswered: false })
  // The page's own entry outlives a reload, as what was typed does; a sheet is filled in anew.
  const isOwn = !page.kept.has('entry')
  const entry = isOwn ? pageState(newEntry(), 'entry') : newEntry()
  if (isOwn && !forms) rememberSent(page, [entry])
  if (isOwn && isUnsent(page)) Object.assign(entry, newEntry())
  if (isOwn) page.mayBeSaved = () => (forms?.() ?? [entry]).some(({ isUnanswered }) => isUnanswered)
  /** Whether what was sent last may be saved although no answer came. */
  const mayBeSaved = () => entry.isUnanswered === true
  let isSending = false

  /** What is sent from here on is something new, even if no answer came to what was sent before. */
  const begin = () => { Object.assign(entry, newEntry()) }

  const show = (text: string, timer?: number) => toast.show({ type: 'text', text: translateTxt(text), timer })

  /** Says something in passing; resolves when it is gone. A success stays in sight, whatever a further tap finds wrong. */
  const tell = async (text: string, timer?: number) => { if (!page.isFinished) await show(text, timer) }

  /** Whether all texts can be saved as they were typed. Otherwise says why not, and leads to the field. */
  const fits = () => {
    const refused = refusedField()
    if (!refused) return true
    void tell(refused.text)
    refused.field.focus()
    return false
  }

  /** Answers whatever the server replies to what `call` sends, for pages that go on from a refusal. */
  const ask: Ask = async call => {
    const reply = await whileSaving(() => asEntry(entry.name, call, !isOwn), isOwn ? page : undefined)
    heard(entry, reply)
    if (isDone(reply)) begin()
    return reply
  }

  /**
   * Answers the reply once the server has taken what `call` sends. Otherwise says why not, and the person may try again, also
   * with corrections: should the first try have been saved after all, the next one changes it.
   * `refusal` is the text for an answer without a reason, or finds the text itself.
   */
  const send = async <T>(call: () => Promise<Reply<T>>, refusal: string | ((reply: Reply<T>) => string) = txt('保存失败')) => {
    if (isSending || page.isFinished || !fits()) return undefined
    isSending = true
    const reply = await ask(call).finally(() => { isSending = false })
    if (isDone(reply)) return reply
    void tell(!reply.ret ? unanswered : typeof refusal === 'string' ? reasonOf(reply) || refusal : refusal(reply))
    if (reply.ret === -409) await overtake?.()
    else if (reply.ret && !mayBeSaved()) await refused?.()
    return undefined
  }

  /** Tells of a success and goes on from the page, unless the person has left it meanwhile. Until then nothing is sent again, nor left behind. */
  const finish = async (text: string, next: () => unknown = navigateBack, timer?: number) => {
    page.isFinished = true
    await show(text, timer)
    if (isOnTop(page)) await next()
    // Another page may have opened above it.
    page.isFinished = !pages.includes(page)
  }

  return { tell, fits, mayBeSaved, ask, send, begin, finish }
}
