/**
 * Every answer of the server. `ret` tells the outcome: 200 read or done, 201 created, 204 saved,
 * below 0 a refusal with its reason in `Data`; 0 means that no answer came.
 */
export interface Reply<T = unknown> {
  ret: number
  Data?: T
  /** A text to show when the call was refused. */
  Msg?: string
  /** The same text before its values were filled in: other languages have theirs for it. */
  Text?: string
  Values?: (string | number)[]
  /** What the refused field is called: a text of the app, in place of the values. */
  Field?: string
  /** The goods of this store that are in the way: whoever may change them is led there. */
  Goods?: BlockingGoods[]
  /** The pictures in what was sent that are gone: the phone takes them out of its form. */
  LostPictures?: string[]
  /** Rows in all, of which a paged list holds one page. */
  Amount?: number
  Count?: number
  Sum?: number
  /** What each day on a page of documents comes to, those on other pages included. */
  Days?: DaySum[]
  /** What the documents behind a profit come to, those on other pages included. */
  Total?: { TotalPrice: number, Cost: number, Profit: number }
  /** What each day adds to a figure, the first one first; days without any are left out. */
  Trend?: DayFigure[]
}

export interface BlockingGoods {
  ProductID: number
  ProductName: string
  Spec: string
  UnitName: string
}

/** Whether the server did what it was asked for. */
export const isDone = ({ ret }: Pick<Reply, 'ret'>) => ret === 200 || ret === 201 || ret === 204

/** A text with a value in each of its places `{}`. */
export const fillPlaceholders = (text: string, [...values]: readonly (string | number)[] = []) =>
  text.replaceAll('{}', place => String(values.shift() ?? place))

export interface DayFigure {
  /** YYYYMMDD. */
  Date: number
  Price: number
}

export interface DaySum {
  /** YYYY-MM-DD; claims are told by month, YYYY-M. */
  Day: string
  Count: number
  Sum: number
}

/** Money and quantities travel as numbers; the server also reads their decimal text. */
export interface PageQuery {
  /** From 1. */
  Page: number
  PageSize: number
}

/** Documents are looked for by a name as people read it. */
export interface NameSearch {
  /**
   * The names in whose texts the phone has found what was typed, as they are stored:
   * those that every store has from the start are in Chinese.
   */
  StoredNames?: readonly string[]
}

/** How a phone reads a list that it holds whole: the newest records first, each page behind the last record of the one before. */
export interface WholeListQuery extends PageQuery {
  /** That record's number. */
  After?: number
  /** Only what has changed since an answer gave this version; everything where the server can't tell. */
  Since?: number
}

/** What the answer says besides, where the server knows what changes. */
export interface ListChanges {
  Version?: number
  /** The numbers of all records that have changed; those that aren't among the rows are gone. */
  Changed?: number[]
}

/** Records that one request may list, such as the lines of a document. */
export const maxRecordsPerRequest = 500

/** What saving a document answers: its number, or the reason of a refusal. */
export type IDOrRefusal = number | string

/**
 * A new document. When an answer got lost, the phone sends the entry again under the same
 * `RequestID`, and it is still one document, with what was sent last.
 */
export interface WithRequestID {
  /** The phone's own name for the entry, such as a random UUID. */
  RequestID?: string
}

/**
 * A changed record on its way back. `Before` names the fields that the person changed, with what stood there: the server
 * writes these only. A figure that documents move as well changes by the difference.
 */
export type Edited<T> = T & { Before?: Partial<T> }

/** A saved document. `Version` grows with each save; a change to an older one is refused with `ret` -409. */
export interface Versioned {
  Version?: number
}

/** A flag that travels as a number. */
export type Flag = 0 | 1
