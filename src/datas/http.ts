import { fillPlaceholders, type Reply } from '#model/reply.ts'
import { storeSwitchedText } from '#model/storeSwitched.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { hideLoading, changeLoadingText, showModal } from '#src/runtime/dialogs.ts'
import { storeAndReplaceAllPages } from '#src/runtime/savedPages.ts'
import { request, upload } from '#src/runtime/request.ts'
import { markSubmissionNotSaved } from '#src/runtime/submission.ts'
import { settings } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'
import { translate } from '#src/runtime/translate.ts'
import { newID } from '#src/utils/newID.ts'
import { groupDigits } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    token: string
    /** Whether to sign in automatically at the next start. */
    autoLogin: boolean
    /**
     * A secret id of this phone. With it, the server counts wrong passwords from this phone separately. Another way to sign
     * in, such as WeChat, can be bound to an account only on a phone on which the user has signed in.
     */
    phone: string
  }
}

/** A record, or a text or number that is sent unchanged. */
type Body = object | string | number

/** Encodes a typed text for use in a path. */
export const encodePathSegment = (typed: string) => encodeURIComponent(typed)

const getOrCreatePhoneSecret = () => {
  const phone = storage.get('phone') ?? newID()
  storage.set('phone', phone)
  return phone
}

const currentToken = () => DataConfig.Token || storage.get('token') || ''

/** The notice for each reason why a user has to leave the page: to sign in again, or to select a store. */
const leaveReasons = {
  signIn: txt('登录已过期，请重新登录'),
  store: storeSwitchedText,
}

/** How often the user had to leave a page. Requests from before the last time don't show the notice again. */
let leaveCount = 0
let isShowingReason = false

/**
 * Shows why the user can't go on, then opens the page where they sign in or select a store. The open pages are kept until
 * they return.
 */
const askToSignInOrSelectStore = async (leaveCountBefore: number, reason: keyof typeof leaveReasons) => {
  if (isShowingReason || leaveCountBefore !== leaveCount) return
  isShowingReason = true
  hideLoading()
  await showModal({ title: '', content: translate(leaveReasons[reason]), cancel: false })
  leaveCount++
  isShowingReason = false
  // The form that was being sent gets no reply any more.
  submission = undefined
  if (reason === 'signIn') storage.set('autoLogin', false)
  storeAndReplaceAllPages(reason === 'signIn' ? '/pages/login/login' : '/pages/personal/pages/personal/storeList/storeList?pageTag=1')
}

/**
 * Doesn't check the reply: the server builds it from the same types. Refusals also have their reason in `Data`, so `Data` is
 * removed from them.
 */
const readReply = <T>(received: unknown): Reply<T> => {
  if (typeof received !== 'object' || received === null || !('ret' in received)) return { ret: 0 }
  const { Data, ...reply } = received as Reply<T>
  return { ...reply, ret: Number(reply.ret), ...Data !== reply.Msg && { Data } }
}

/**
 * Never throws: if no reply arrives, `ret` is 0. If the sign-in has expired or the store has changed, the promise never
 * resolves, since the user is led to another page.
 */
const callServer = async <T>(path: string, send: (url: string) => Promise<unknown>, { signedIn = true, expired = [401] } = {}) => {
  const leaveCountBefore = leaveCount
  const startedForm = submission?.requestCounts.size === 0 ? submission.requestID : undefined
  const token = currentToken()
  const reply = token || !signedIn ? readReply<T>(await send(`${settings.API_URL}api${path}${signedIn ? `/${token}` : ''}`)) : undefined
  const hasStoreChanged = reply?.Msg === storeSwitchedText
  if (reply && !hasStoreChanged && !expired.includes(reply.ret)) return reply
  // This was the form's first request, so nothing of the form is saved. With an earlier request, a part of it might be.
  if (startedForm) markSubmissionNotSaved(startedForm)
  void askToSignInOrSelectStore(leaveCountBefore, hasStoreChanged ? 'store' : 'signIn')
  return new Promise<never>(() => {})
}

/** Ids of writing requests that have no reply yet, or whose reply was lost. */
const unansweredIDs = new Map<string, string>()

interface OpenSubmission {
  requestID: string
  /** The number of requests to each endpoint. */
  requestCounts: Map<string, number>
  /**
   * True for a form on a sheet. A sheet is empty each time it opens, so a repeated request is recognised by its content, not
   * by the form's id.
   */
  isOnSheet: boolean
}
/** The form that is being sent. */
let submission: OpenSubmission | undefined

/**
 * All requests that `work` sends belong to this form. If the form is sent again after a lost reply, perhaps corrected, the
 * server updates the records of the first try.
 */
export const withSubmission = async <T>(requestID: string, work: () => Promise<T>, isOnSheet = false) => {
  const own: OpenSubmission = { requestID, requestCounts: new Map(), isOnSheet }
  submission = own
  try {
    return await work()
  } finally {
    if (submission === own) submission = undefined
  }
}

/** One form may add several records through the same endpoint: each request gets an id of its own. */
const nextRequestID = ({ requestID, requestCounts }: OpenSubmission, endpoint: string) => {
  const count = requestCounts.get(endpoint) ?? 0
  requestCounts.set(endpoint, count + 1)
  return count ? `${requestID}.${count}` : requestID
}

/**
 * A request that is repeated after a lost reply keeps its id, so that the server doesn't carry it out twice. On a page, this
 * is the id of the form. On sheets and elsewhere, an identical request counts as a repetition until any other request has
 * been saved.
 */
const sendWriteRequest = async (method: 'POST' | 'PUT' | 'DELETE', path: string, url: string, body?: string) => {
  const contentKey = JSON.stringify([method, path, body])
  const newRequestID = submission ? nextRequestID(submission, `${method} ${path}`) : newID()
  const id = submission?.isOnSheet === false ? newRequestID : unansweredIDs.get(contentKey) ?? newRequestID
  unansweredIDs.set(contentKey, id)
  if (method === 'DELETE') changeLoadingText(translate(txt('删除中')))
  const reply = await request({
    method, url, body, id, callerRetries: submission !== undefined, phone: getOrCreatePhoneSecret(), shown: DataConfig,
  })
  const { ret } = readReply(reply)
  if (ret === 201 || ret === 204) unansweredIDs.clear()
  else if (ret) unansweredIDs.delete(contentKey)
  return reply
}

const toBodyText = (body: Body = '') => typeof body === 'object' ? JSON.stringify(body) : String(body || '{}')

const createRequestFunctions = (signedIn: boolean) => {
  const call = <T>(method: 'POST' | 'PUT' | 'DELETE', path: string, body?: string) =>
    callServer<T>(path, url => sendWriteRequest(method, path, url, body), { signedIn })
  return {
    get: <T>(path: string) => callServer<T>(
      path,
      url => request({ method: 'GET', url, phone: signedIn ? undefined : getOrCreatePhoneSecret(), shown: DataConfig }),
      {
        signedIn,
        // For store settings, 404 also means that the sign-in has expired.
        expired: path.startsWith('/storesetting') ? [401, 404] : [401],
      },
    ),
    // Only a POST request sends 0 as a value. Others send {} instead, as if there were no body.
    post: <T>(path: string, body?: Body) => call<T>('POST', path, toBodyText(body === 0 ? '0' : body)),
    put: <T>(path: string, body?: Body) => call<T>('PUT', path, toBodyText(body)),
    del: <T>(path: string) => call<T>('DELETE', path),
    delObj: <T>(path: string, body: Body) => call<T>('DELETE', path, toBodyText(body)),
  }
}

export const { get, post, put, del, delObj } = createRequestFunctions(true)

/** For requests without a sign-in: their URL has no token. */
export const anonymous = createRequestFunctions(false)

const uploadPaths = {
  avatar: '/upload/image/0',
  goods: '/upload/image/1',
  document: '/upload/image/2',
  claim: '/upload/file/2',
}

/** The kind of record to which a file belongs. */
export type UploadPurpose = keyof typeof uploadPaths

/** Returns the path of the stored file, relative to `API_URL`. */
export const uploadFile = (purpose: UploadPurpose, file: Blob) =>
  callServer<string>(uploadPaths[purpose], url => upload(url, file, 'file', DataConfig))

/** The reason for a refusal, in the phone's language; empty if the server gave none. */
export const refusalReason = ({ Data, Msg = '', Text, Values, Field }: Reply) => fillPlaceholders(
  translate(Text ?? (typeof Data === 'string' ? Data : Msg)),
  Field
    ? [translate(Field)]
    : Values?.map(value => typeof value === 'number' && !Number.isInteger(value) ? groupDigits(value) : value),
)

/** Removes the `Data` of a refused request, for functions that return another type of it. */
export const toRefusal = (reply: Reply): Reply<never> => ({ ...reply, Data: undefined })

export const noReplyText = txt('网络异常，请稍后再试')

/** The text to show after a failed request: that no reply arrived, else the server's reason, else `otherwise`. */
export const errorText = (reply: Reply, otherwise: string = txt('操作失败')) =>
  reply.ret === 0 ? noReplyText : reply.ret < 0 && refusalReason(reply) || otherwise
