import { asWritten, txt } from '#src/utils/txt.ts'

/**
 * Texts about the company behind this app; its name and phone number are settings of the installation. Empty entries aren't
 * shown. Texts in `txt` are translated in the language packs.
 */
export const company = asWritten({
  introduction: txt([
    'Vantrel是为小店和批发商设计的进销存CRM，用一部手机就能管理采购、销售、库存、客户和资金。',
    '开单、盘点、对账和统计都在同一个应用里完成，老板和员工各看各的权限，账目随时一致。',
  ]),
  contacts: [
    { label: txt('总部地址'), value: '' },
    { label: txt('分公司地址'), value: '' },
    { label: txt('公司网址'), value: '' },
    { label: txt('产品网址'), value: '' },
    { label: txt('其他产品'), value: '' },
  ],
  qqGroup: '',
  weChat: '',
  /** `picture` is a file in `src/static/pictures`, which has to be imported above; `caption` is the line below it. */
  certificate: { picture: '', caption: '' },
})
