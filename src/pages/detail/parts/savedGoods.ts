import type { DocumentTypeCode } from '#model/document.ts'
import type { ChangeRules } from '#src/app/document/savedDocument.ts'
import { printSaved } from '#src/app/document/savedForm.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import type { useRecord } from '#src/app/record.ts'

/** What tells the views of saved documents with goods apart. */
export interface SavedGoodsKind {
  code: DocumentTypeCode
  title: string
  editTitle: string
  due: string
  /** What a return gives back. */
  paid?: string
  changes: ChangeRules
  /** Who may give its goods back; a return has none. */
  returnRight?: number
  /** Printing saves first, also what nobody has edited. */
  savesBeforePrinting?: boolean
}

/** Answers what a press on "打印" does: a document that is being edited, or one that is always saved before, is saved as it is by now. */
export const createPrintAction = <Document extends object>(
  kind: SavedGoodsKind,
  record: ReturnType<typeof useRecord<Document>>,
  save: (document: Document, next: () => void) => Promise<void>,
  toPrintInfo: (document: Document) => PrintOrderInfo,
) => async (document: Document) => {
  const openPrint = () => printSaved(record, toPrintInfo)
  if (!record.isEditing && !kind.savesBeforePrinting) return openPrint()
  const latest = record.isEditing ? document : await record.fetchLatest()
  if (latest) await save(latest, openPrint)
}
