/**
 * Limits for one caller, so that everybody else can keep selling and neither memory nor disk fills up. Limits on wrong
 * guesses and on sent messages are at each call of `exceedsLimitElseCountAttempt` (`accounts/rateLimits.ts`).
 */

const kilo = 2 ** 10
const mega = 2 ** 20

/**
 * Bytes in a request. Callers without a sign-in send a few fields, employees a document of 500 lines. Pictures come straight
 * from the camera.
 */
export const maxPublicBodySize = 16 * kilo
export const maxStaffBodySize = 512 * kilo
export const maxFileSize = 20 * mega
/** A phone needs four bytes of memory for each pixel of a picture that it shows. */
export const maxPixels = 50_000_000

/** Limits for the contents of a body: a large one would keep all other callers waiting. */
export { maxRecordsPerRequest } from '#model/reply.ts'
export const maxValuesPerList = 1000
export const maxValuesPerBody = 40_000
/** Levels of lists and records within one another. Pages send at most records with lists of records. */
export const maxBodyDepth = 6

/** Requests from all callers without a sign-in in one network that may wait for their replies at the same time. */
export const maxWaitingPublicRequests = 1000
/**
 * Memory for the waiting requests of one account, which a whole shop may share: its phones load at the same moment. Each request counts
 * as `maxPublicBodySize` plus its body, so 100 documents of the largest size may wait, or 3000 requests for lists.
 */
export const maxWaitingBytesPerUser = 50 * mega

/** Characters of replies that a caller's phones haven't received yet. The list of all products of a large shop has ten million. */
export const maxUnreadReplyLength = 30 * mega

/**
 * Characters that one request may read from the database. Somebody may have entered a gigabyte, which would end the server. The
 * list of all products of a large shop has ten million.
 */
export const maxReadLength = 50 * mega

/** Connections from one IP address, enough for a shop with a hundred phones. Not checked behind a proxy, which has limits of its own. */
export const maxConnectionsPerIP = 1000
/** Milliseconds in which a request must have arrived: enough for a picture over a bad connection. */
export const maxRequestTime = 60_000
/** Milliseconds after which a connection without any traffic is closed, such as that of a phone that never reads its reply. */
export const maxIdleTime = 120_000

/** Hashing a password takes 50 ms of a processor and 16 MB. Two of Node's four helper threads stay free to serve files. */
export const maxParallelHashes = 2

/** Bytes that the records of one user may add to the disk in a day. A busy shop with five employees adds 2 MB. */
export const maxRecordBytesPerDay = 100 * mega
/** Bytes of pictures that one user may upload in a day. */
export const maxPictureBytesPerDay = 500 * mega
/** Bytes of pictures for a user without a store, who can only upload a portrait. */
export const maxPortraitBytesPerDay = 50 * mega
/** With fewer free bytes on the disk pictures are refused, so that sales can still be saved. */
export const minFreeDiskSpace = 500 * mega

/** Rows in one reply to a list. A template of a whole document contains all its lines, so a reply has at most `maxForms` of them. */
export const maxRows = 5000
export const maxForms = 100
/** Categories in one store, types of expenses, templates and so on: the app draws all records of such a table together. */
export const maxChoices = 999

/** Phones and sign-ins that the server remembers for one account. */
export const maxPhones = 100
