/**
 * Limits for one caller, so that everybody else can go on selling and neither memory nor disk fills up.
 * Limits on wrong guesses and on sent messages stand at each call of `exceedsRateLimit` (`accounts/rateLimits.ts`).
 */

const kilo = 2 ** 10
const mega = 2 ** 20

/** What a request may carry: strangers send a few fields, staff a document of 500 lines, and pictures come straight from the camera. */
export const maxPublicBodySize = 16 * kilo
export const maxStaffBodySize = 512 * kilo
export const maxFileSize = 20 * mega
/** A phone that shows a picture holds four bytes for each of its dots. */
export const maxPixels = 50_000_000

/** What a body may list: work grows with it. Records in lists in records: no page sends more than that. */
export { maxRecordsPerRequest } from '#model/reply.ts'
export const maxValuesPerList = 1000
export const maxValuesPerBody = 40_000
export const maxBodyDepth = 6

/** Requests of all strangers from one network that may wait for their answers at the same time. */
export const maxWaitingPublicRequests = 1000
/**
 * Memory for the waiting requests of one account, which a whole shop may share: its phones load at the same moment. Each request counts
 * as `maxPublicBodySize` plus its body, so 100 documents of the largest size may wait, or 3000 requests for lists.
 */
export const maxWaitingBytesPerUser = 50 * mega

/** Letters that one of them was answered and has not taken yet: all goods of a large shop are ten million. */
export const maxUnreadReplyLength = 30 * mega

/** Connections from one address, for a shop of a hundred phones. A proxy keeps to limits of its own. */
export const maxConnectionsPerIP = 1000
/** Milliseconds that sending a request may take, with a picture on a bad line. */
export const maxRequestTime = 60_000
/** Milliseconds after which a connection is cut on which nothing moves, such as that of somebody who never reads his answer. */
export const maxIdleTime = 120_000

/** A password takes a processor for 50 ms and 16 MB. Half of Node's helper threads go on serving files meanwhile. */
export const maxParallelHashes = 2

/** What the records of one person may add to the disk in a day; a busy shop of five adds 2 MB. */
export const maxRecordBytesPerDay = 100 * mega
/** The same for pictures; before there is a store, it can only be a portrait. */
export const maxPictureBytesPerDay = 500 * mega
export const maxPortraitBytesPerDay = 50 * mega
/** The last of the disk is for what is sold: pictures stop before. */
export const minFreeDiskSpace = 500 * mega

/** Rows of a list, and of one of forms that are kept whole. */
export const maxRows = 5000
export const maxForms = 100
/** Phones choose from a list that they read at once. */
export const maxTemplates = 999

/** Phones and sign-ins that an account remembers. */
export const maxPhones = 100
