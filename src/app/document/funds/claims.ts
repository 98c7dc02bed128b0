import type { ExpensesInvoice, ExpensesInvoiceStatus } from '#model/claim.ts'
import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { updateListedDocument } from '#src/app/document/savedDocument.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { bracketTxt, nameTxt, translateTxt } from '#src/app/language.ts'
import { uploadPictures } from '#src/app/pictures.ts'
import type { useRecord } from '#src/app/record.ts'
import { may } from '#src/app/rights.ts'
import { httpBaoXiao, httpExpenses } from '#src/datas/claim.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { transDate } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** An expense claim as its page edits it: the date as text, the pictures as a list. */
export interface ClaimForm extends Omit<ExpensesInvoice, 'ExpensesTime' | 'Files'> {
  date: string
  imgArr: string[]
}

const claimStates: Record<ExpensesInvoiceStatus, string> = txt({ 1: '已报销', 2: '未报销' })

/** For a paid expense claim, the text also names the account that pays it. */
export const claimStateText = (state: ExpensesInvoiceStatus, account = '') => {
  const text = translateTxt(claimStates[state])
  return state === 1 && account ? bracketTxt(text, nameTxt(account)) : text
}

export const newClaim = (): ClaimForm => ({
  ID: 0, InvoiceNo: '', UserID: 0, UserName: '', StoreID: 0, StoreName: '', Created: 0, LastOperationTime: 0,
  ExpensesInvoiceTypeID: 0, ExpenditureTypeID: 0, ClerkID: 0, ClerkUserName: '',
  Status: 2, Price: 0, PayeeAccount: '', PayeeAccountTypeID: 0, Desc: '',
  date: transDate(),
  imgArr: [],
})

const claimToForm = ({ ExpensesTime, Files, ...claim }: ExpensesInvoice): ClaimForm =>
  ({ ...claim, date: new Date(ExpensesTime * 1000).toISOString().slice(0, 10), imgArr: Files.split(';').filter(Boolean) })

const formToClaim = ({ date, imgArr, ...claim }: ClaimForm): ExpensesInvoice =>
  ({ ...claim, ExpensesTime: Date.parse(date) / 1000, Files: imgArr.join(';') })

/** `claimRowJson` is the claim's row in a list. Only its id is used, since another user may have changed the claim meanwhile. */
export const fetchClaim = async (claimRowJson = ''): Promise<Reply<ClaimForm>> => {
  // The URL may have been cut off, so its JSON can't always be parsed.
  const ID = Number(/"ID":(\d+)/.exec(claimRowJson)?.[1] ?? 0)
  const { Data, ...reply } = await httpBaoXiao.checkExpensesInvoiceList({ ID, Page: 1, PageSize: 1 })
  return { ...reply, Data: ID && Data?.[0] ? claimToForm(Data[0]) : undefined }
}

/** Users may change or delete their own unpaid claims. For all others they need `rightForAnyClaim`. */
const mayChangeClaim = ({ ID, UserID, Status }: ClaimForm, rightForAnyClaim: number) =>
  Status === 2 && (!ID || UserID === storage.get('loginInfo')?.UserID) || may(rightForAnyClaim)

export const claimRefusal = (claim: ClaimForm) => {
  if (claim.Price < 0.01) return txt('请输入正确的金额')
  return mayChangeClaim(claim, Right.otherExpense) ? undefined : txt('没有相关权限')
}

/**
 * Saves and deletes expense claims, on all pages that show them. Pass the `record` of a saved claim: it is read again if
 * another user has changed it.
 */
export const useClaimSaveAndDelete = (record?: Pick<ReturnType<typeof useRecord<ClaimForm>>, 'loaded' | 'showConflict' | 'refusal'>) => {
  const { tell, isAccepted, send, finish } = useFormSubmit({ onConflict: record?.showConflict })

  /** Uploads the pictures first, then saves the claim. */
  const saveWithPictures = async (claim: ClaimForm) => {
    const failedUpload = await uploadPictures(claim, 'claim')
    if (failedUpload) return failedUpload
    return claim.ID
      ? httpBaoXiao.updateReimbursementDocuments(formToClaim(claim))
      : httpExpenses.createReimbursementDocuments(formToClaim(claim))
  }

  return {
    finish,
    /** Resolves to whether the claim is saved. If it isn't, a notice says why. */
    save: async (claim: ClaimForm) => {
      const refusal = record?.refusal() ?? claimRefusal(claim)
      if (!refusal) return await isAccepted(claim.date, record?.loaded?.date) && await send(() => saveWithPictures(claim)) !== undefined
      void tell(refusal)
      return false
    },
    remove: async (claim: ClaimForm) => {
      if (!mayChangeClaim(claim, Right.deleteFunds)) return void tell(txt('没有相关权限'))
      if (!await showModal({ content: translateTxt('确定删除此单据吗？'), danger: true })) return
      if (!await send(() => httpBaoXiao.delExpensesInvoiceList(claim.ID), txt('操作失败'))) return
      updateListedDocument({ IsDelStatus: true })
      await finish(txt('删除成功'))
    },
  }
}
