import { fillPlaceholders, type Reply } from '#model/reply.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { hideLoading, renameLoading, showModal } from '#src/runtime/dialogs.ts'
import { leavePages } from '#src/runtime/savedPages.ts'
import { request, upload } from '#src/runtime/request.ts'
import { markNotSaved } from '#src/runtime/submission.ts'
import { settings } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'
import { translate } from '#src/runtime/translate.ts'
import { newID } from '#src/utils/newID.ts'
import { groupDigits } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    token: string
    /** Sign in again at the next start. */
    autoLogin: boolean
    /**
     * A secret of this phone, by which the server knows it again: it counts its wrong passwords apart from everybody else's, and
     * ties another way to sign in to an account only where somebody signed in.
     */
    phone: string
  }
}

/** A record, or a text or number that travels as it stands. */
type Body = object | string | number

/** Makes one segment of a path from what somebody typed. */
export const encodeSegment = (typed: string) => encodeURIComponent(typed)

const phoneSecret = () => {
  const phone = storage.get('phone') ?? newID()
  storage.set('phone', phone)
  return phone
}

const currentToken = () => DataConfig.Token || storage.get('token') || ''

/** Why people can't go on where they are. */
const leaveReasons = {
  signIn: txt('登录已过期，请重新登录'),
  /** The server's own words: another tab has gone on to another store, or the data of this one were deleted or restored. */
  store: txt('门店已切换，请重新选择门店'),
}

/** How often they were led away so far: what was asked before is not told of again. */
let leaveCount = 0
let isTelling = false

/** Tells why the person can't go on, and leads to where he can. What stands open waits for him. */
const tellAndLeave = async (turn: number, reason: keyof typeof leaveReasons) => {
  if (isTelling || turn !== leaveCount) return
  isTelling = true
  hideLoading()
  await showModal({ title: '', content: translate(leaveReasons[reason]), cancel: false })
  leaveCount++
  isTelling = false
  // What was being sent gets no answer any more.
  submission = undefined
  if (reason === 'signIn') storage.set('autoLogin', false)
  leavePages(reason === 'signIn' ? '/pages/login/login' : '/pages/personal/pages/personal/storeList/storeList?pageTag=1')
}

/** Answers are not checked here: the server builds them from the same types. A refusal has its reason also where others have their data. */
const readReply = <T>(answer: unknown): Reply<T> => {
  if (typeof answer !== 'object' || answer === null || !('ret' in answer)) return { ret: 0 }
  const { Data, ...reply } = answer as Reply<T>
  return { ...reply, ret: Number(reply.ret), ...Data !== reply.Msg && { Data } }
}

/** Never fails: no answer is a reply with `ret` 0. Where the sign-in has expired, or the store is another one, nobody waits any more. */
const callServer = async <T>(path: string, send: (url: string) => Promise<unknown>, { signedIn = true, expired = [401] } = {}) => {
  const turn = leaveCount
  const sent = submission?.asked.size === 0 ? submission.name : undefined
  const token = currentToken()
  const reply = token || !signedIn ? readReply<T>(await send(`${settings.API_URL}api${path}${signedIn ? `/${token}` : ''}`)) : undefined
  const isLeft = reply?.Msg === leaveReasons.store
  if (reply && !isLeft && !expired.includes(reply.ret)) return reply
  // Nothing of its form is saved, unless another part of it went out before. What else is on its way may be.
  if (sent) markNotSaved(sent)
  void tellAndLeave(turn, isLeft ? 'store' : 'signIn')
  return new Promise<never>(() => {})
}

/** The ids of the writing requests that have no answer yet, or whose answer was lost. */
const unansweredIDs = new Map<string, string>()

interface OpenSubmission {
  name: string
  /** How often each address was asked for it. */
  asked: Map<string, number>
  /** It stands on a sheet, which is filled in anew when it was closed. */
  isSheet: boolean
}
/** What is being sent from a form. */
let submission: OpenSubmission | undefined

/**
 * All that `work` sends belongs to the entry of this name. Sent again under it because no answer came, perhaps corrected
 * meanwhile, it changes what it made before.
 */
export const withSubmission = async <T>(name: string, work: () => Promise<T>, isSheet = false) => {
  const own: OpenSubmission = { name, asked: new Map(), isSheet }
  submission = own
  try {
    return await work()
  } finally {
    if (submission === own) submission = undefined
  }
}

/** One form may add several records at the same address: each has a name of its own. */
const nextRequestID = ({ name, asked }: OpenSubmission, address: string) => {
  const time = asked.get(address) ?? 0
  asked.set(address, time + 1)
  return time ? `${name}.${time}` : name
}

/**
 * The same request, sent again because no answer came, keeps its id: that of its form, which stands there until it is saved or
 * given up. Elsewhere it is meant as a new one once something else was saved.
 */
const write = async (method: 'POST' | 'PUT' | 'DELETE', path: string, url: string, body?: string) => {
  const what = JSON.stringify([method, path, body])
  const own = submission ? nextRequestID(submission, `${method} ${path}`) : newID()
  const id = submission?.isSheet === false ? own : unansweredIDs.get(what) ?? own
  unansweredIDs.set(what, id)
  if (method === 'DELETE') renameLoading(translate(txt('删除中')))
  const answer = await request({ method, url, body, id, callerRetries: submission !== undefined, phone: phoneSecret(), shown: DataConfig })
  const { ret } = readReply(answer)
  if (ret === 201 || ret === 204) unansweredIDs.clear()
  else if (ret) unansweredIDs.delete(what)
  return answer
}

const bodyText = (body: Body = '') => typeof body === 'object' ? JSON.stringify(body) : String(body || '{}')

const createCalls = (signedIn: boolean) => {
  const call = <T>(method: 'POST' | 'PUT' | 'DELETE', path: string, body?: string) =>
    callServer<T>(path, url => write(method, path, url, body), { signedIn })
  return {
    get: <T>(path: string) => callServer<T>(
      path,
      url => request({ method: 'GET', url, phone: signedIn ? undefined : phoneSecret(), shown: DataConfig }),
      {
        signedIn,
        // The store's settings tell of an ended sign-in by 404.
        expired: path.startsWith('/storesetting') ? [401, 404] : [401],
      },
    ),
    // A posted 0 is a value; elsewhere it stands for no body.
    post: <T>(path: string, body?: Body) => call<T>('POST', path, bodyText(body === 0 ? '0' : body)),
    put: <T>(path: string, body?: Body) => call<T>('PUT', path, bodyText(body)),
    del: <T>(path: string) => call<T>('DELETE', path),
    delObj: <T>(path: string, body: Body) => call<T>('DELETE', path, bodyText(body)),
  }
}

export const { get, post, put, del, delObj } = createCalls(true)

/** Calls made before or outside a sign-in: their address holds no token. */
export const anonymous = createCalls(false)

const uploadPaths = {
  avatar: '/upload/image/0',
  goods: '/upload/image/1',
  document: '/upload/image/2',
  claim: '/upload/file/2',
}

/** What a file belongs to. */
export type UploadPurpose = keyof typeof uploadPaths

/** Answers the path under which the server keeps the file, relative to `API_URL`. */
export const uploadFile = (purpose: UploadPurpose, file: Blob) =>
  callServer<string>(uploadPaths[purpose], url => upload(url, file, 'file', DataConfig))

/** Why the server refused, in the phone's language; empty when it gave no reason. */
export const refusalReason = ({ Data, Msg = '', Text, Values, Field }: Reply) => fillPlaceholders(
  translate(Text ?? (typeof Data === 'string' ? Data : Msg)),
  Field
    ? [translate(Field)]
    : Values?.map(value => typeof value === 'number' && !Number.isInteger(value) ? groupDigits(value) : value),
)

/** A refusal that is handed on in place of another record. */
export const toRefusal = (reply: Reply): Reply<never> => ({ ret: reply.ret, Msg: refusalReason(reply) })

export const noAnswer = txt('网络异常，请稍后再试')

/** What to tell of a call that failed: that no answer came, else the server's reason, else `otherwise`. */
export const errorText = (reply: Reply, otherwise: string = txt('操作失败')) =>
  reply.ret === 0 ? noAnswer : reply.ret < 0 && refusalReason(reply) || otherwise
