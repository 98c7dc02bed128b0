import { asWritten } from '#src/utils/written.ts'

/**
 * What the company behind this app tells of itself; its name and telephone number are settings of the installation.
 * What is left empty is not shown.
 */
export const company = asWritten({
  introduction: [
    'Vantrel是为小店和批发商设计的进销存CRM，用一部手机就能管理采购、销售、库存、客户和资金。',
    '开单、盘点、对账和统计都在同一个应用里完成，老板和员工各看各的权限，账目随时一致。',
  ],
  contacts: [
    { label: '总部地址', value: '' },
    { label: '分公司地址', value: '' },
    { label: '公司网址', value: '' },
    { label: '产品网址', value: '' },
    { label: '其他产品', value: '' },
  ],
  qqGroup: '',
  weChat: '',
  /** A picture in `src/static/pictures`, imported above, with the line below it. */
  certificate: { picture: '', caption: '' },
})
