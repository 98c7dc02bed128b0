/**
 * Every reply of the server. `ret` is the outcome: 200 = read or done, 201 = created, 204 = saved, 0 = no reply arrived, all
 * others = refused.
 */
export interface Reply<T = unknown> {
  ret: number
  Data?: T
  /** The reason to show if the request was refused. */
  Msg?: string
  /** `Msg` with `{}` in place of its `Values`: the app translates this text, then fills in the values. */
  Text?: string
  Values?: (string | number)[]
  /** The label of the refused field. The app translates the label, and fills it into `Text` instead of `Values`. */
  Field?: string
  /** Products of this store that caused the refusal: the app offers to open them. */
  Goods?: BlockingGoods[]
  /** Pictures in the request that no longer exist: the app removes them from its form. */
  LostPictures?: string[]
  /** The number of rows on all pages of a list. */
  Amount?: number
  Count?: number
  Sum?: number
  /** Totals of each day on this page of a list of documents, including documents on other pages. */
  Days?: DaySum[]
  /** Totals of all documents from which a profit was calculated, including those on other pages. */
  Total?: { TotalPrice: number, Cost: number, Profit: number }
  /** For the chart of a report: its income, expense or profit on each day, oldest first. Days without any are left out. */
  Trend?: DayFigure[]
}

export interface BlockingGoods {
  ProductID: number
  ProductName: string
  Spec: string
  UnitName: string
}

export const isDone = ({ ret }: Pick<Reply, 'ret'>) => ret === 200 || ret === 201 || ret === 204

/** Whether a refusal says that a record doesn't exist. Some such refusals have only the `ret` 404 instead. */
export const saysNotFound = ({ Msg = '' }: Pick<Reply, 'Msg'>) => /不存在/.test(Msg)

/** Puts the values into the places `{}` of a text, in this order. */
export const fillPlaceholders = (text: string, [...values]: readonly (string | number)[] = []) =>
  text.replaceAll('{}', place => String(values.shift() ?? place))

export interface DayFigure {
  /** YYYYMMDD. */
  Date: number
  Price: number
}

export interface DaySum {
  /** YYYY-MM-DD. Expense claims are grouped by month: YYYY-M. */
  Day: string
  Count: number
  Sum: number
}

export interface PageQuery {
  /** The first page is 1. */
  Page: number
  PageSize: number
}

/** Finds documents by names that the app shows translated. */
export interface NameSearch {
  /**
   * Stored names whose translation contains the search text. The names that every store has from the start, such as 零售客户,
   * are stored in Chinese.
   */
  StoredNames?: readonly string[]
}

/** Reads a list that the phone stores completely: newest records first, each page begins after the last record of the page before. */
export interface WholeListQuery extends PageQuery {
  /** The id of the last record on the page before. */
  After?: number
  /** The `Version` of an earlier reply: only records that have changed since are returned, or all if the server can't tell. */
  Since?: number
}

/** Added to the reply if the server keeps track of changes in the list. */
export interface ListChanges {
  Version?: number
  /** The ids of all changed records. Those that aren't among the rows no longer exist. */
  Changed?: number[]
}

/** The maximum number of records in one request, such as the lines of a document. */
export const maxRecordsPerRequest = 500

/** The reply to saving a document: its number, or the reason for a refusal. */
export type IDOrRefusal = number | string

/**
 * A new document. If the reply gets lost, the app sends the form again with the same `RequestID`: the server then updates
 * the document instead of creating a second one.
 */
export interface WithRequestID {
  /** The id of the submission, created by the app, such as a random UUID. */
  RequestID?: string
}

/**
 * An edited record, as the app sends it. `Before` has the old values of the fields that the user changed, and the server
 * writes only these fields. Balances also change through documents, so the server adds the difference to them.
 */
export type Edited<T> = T & { Before?: Partial<T> }

/** A saved document. `Version` grows with each save; the server refuses edits of an older version with `ret` -409. */
export interface Versioned {
  Version?: number
}

/** A boolean that is sent and stored as a number. */
export type Flag = 0 | 1
