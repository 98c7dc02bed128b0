/**
 * What one caller may ask of the server, so that everybody else goes on selling and neither memory nor disk fills up.
 * How often somebody may guess, or have messages sent, stands with each `tooMany` (`accounts/attempts.ts`).
 */

const kilo = 2 ** 10
const mega = 2 ** 20

/** What a request may carry: strangers send a few fields, staff a document of 500 lines, and pictures come straight from the camera. */
export const strangersBody = 16 * kilo
export const staffBody = 512 * kilo
export const largestFile = 20 * mega
/** A phone that shows a picture holds four bytes for each of its dots. */
export const mostDots = 50_000_000

/** What a body may list: work grows with it. Records in lists in records: no page sends more than that. */
export { mostRecords } from '#model/reply.ts'
export const mostValues = 1000
export const mostParts = 40_000
export const deepest = 6

/** Requests of all strangers from one network that may wait for their answers at the same time. */
export const openToStrangers = 1000
/**
 * What those of one person may take: a whole shop may work on one account, and its phones load at the same moment. Each counts as
 * `strangersBody` and what it brings, so that 100 documents of the largest size may wait, or 3000 looks at lists.
 */
export const openToPerson = 50 * mega

/** Letters that one of them was answered and has not taken yet: all goods of a large shop are ten million. */
export const untakenLetters = 30 * mega

/** Connections from one address, for a shop of a hundred phones. A proxy keeps to limits of its own. */
export const openConnections = 1000
/** Milliseconds that sending a request may take, with a picture on a bad line. */
export const slowestRequest = 60_000
/** Milliseconds after which a connection is cut on which nothing moves, such as that of somebody who never reads his answer. */
export const silence = 120_000

/** A password takes a processor for 50 ms and 16 MB. Half of Node's helper threads go on serving files meanwhile. */
export const hashesAtOnce = 2

/** What the records of one person may add to the disk in a day; a busy shop of five adds 2 MB. */
export const recordsInDay = 100 * mega
/** The same for pictures; before there is a store, it can only be a portrait. */
export const picturesInDay = 500 * mega
export const portraitsInDay = 50 * mega
/** The last of the disk is for what is sold: pictures stop before. */
export const keptFree = 500 * mega

/** Rows of a list, and of one of forms that are kept whole. */
export const mostRows = 5000
export const mostForms = 100
/** Phones choose from a list that they read at once. */
export const mostTemplates = 999

/** Phones and sign-ins that an account remembers. */
export const mostPhones = 100
