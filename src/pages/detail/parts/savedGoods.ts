import type { DocumentTypeCode } from '#model/document.ts'
import type { SavedKind } from '#src/app/document/saved.ts'

/** What tells the views of saved documents with goods apart. */
export interface SavedGoodsKind {
  code: DocumentTypeCode
  title: string
  editTitle: string
  due: string
  /** What a return gives back. */
  paid?: string
  changes: SavedKind
  /** Who may give its goods back; a return has none. */
  returnRight?: number
  /** Printing saves first, also what nobody has edited. */
  savesPrinted?: boolean
}
