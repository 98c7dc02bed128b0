import type { DocumentTypeCode } from '#model/document.ts'
import type { ChangeRules } from '#src/app/document/savedDocument.ts'
import { openPrintPage } from '#src/app/document/savedForm.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import type { useRecord } from '#src/app/record.ts'

/** How the pages of saved sales, purchases and their returns differ. */
export interface SavedGoodsKind {
  code: DocumentTypeCode
  title: string
  editTitle: string
  due: string
  /** Label of the amount that a return refunds. */
  paid?: string
  changes: ChangeRules
  /** The right to return products of this document. A return itself has none. */
  returnRight?: number
  /** Set for returns: printing saves them first, even if nobody has edited them. */
  savesBeforePrinting?: boolean
}

/** Returns the action of the button "打印". It saves the document first if it is being edited or `savesBeforePrinting` is set. */
export const createPrintAction = <Document extends object>(
  kind: SavedGoodsKind,
  record: ReturnType<typeof useRecord<Document>>,
  save: (document: Document, next: () => void) => Promise<void>,
  toPrintInfo: (document: Document) => PrintOrderInfo,
) => async (document: Document) => {
  const openPrint = () => openPrintPage(record, toPrintInfo)
  if (!record.isEditing && !kind.savesBeforePrinting) return openPrint()
  const latest = record.isEditing ? document : await record.fetchLatest()
  if (latest) await save(latest, openPrint)
}
