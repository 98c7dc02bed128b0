import type { SettleAccount } from './finance.ts'

// Names that every store has from the start. They are stored in Chinese; the app shows them in the user's language.

export const walkInNames = { retail: '零售客户', wholesale: '批发客户', supplier: '零散供应商' } as const

/**
 * Every store has these labels. The app shows them in this order, and selects the third one (未付清, not fully paid)
 * automatically if a sale has an unpaid amount.
 */
export const salesLabels = [
  { ID: 1, LabelName: '加急' }, { ID: 2, LabelName: '已结清' }, { ID: 6, LabelName: '未付清' }, { ID: 3, LabelName: '已发货' },
  { ID: 4, LabelName: '待发货' }, { ID: 5, LabelName: '待开票' }, { ID: 7, LabelName: '已开票' }, { ID: 8, LabelName: '其他' },
]

export const mainWarehouseName = '主仓库'

/** This account can't be deleted. */
export const cashAccountName = '现金'

export const defaultAccounts = [
  { SettleAccountName: cashAccountName, AccountTypeID: 1, IsDefault: 1 }, { SettleAccountName: '微信', AccountTypeID: 4 },
  { SettleAccountName: '支付宝', AccountTypeID: 5 }, { SettleAccountName: '银行卡', AccountTypeID: 2 },
] satisfies Partial<SettleAccount>[]

/** Default units, each with its own key in the language packs: the character alone may count other things elsewhere in the app. */
export const defaultUnits = {
  个: 'siml_单位个', 件: 'siml_单位件', 箱: 'siml_单位箱', 盒: 'siml_单位盒', 包: 'siml_单位包', 瓶: 'siml_单位瓶', 袋: 'siml_单位袋', 条: 'siml_单位条',
  支: 'siml_单位支', 台: 'siml_单位台', 套: 'siml_单位套', 双: 'siml_单位双', 张: 'siml_单位张', 米: 'siml_单位米', 斤: 'siml_单位斤', 公斤: 'siml_单位公斤',
}

export const defaultLossReasons = ['过期', '破损', '变质', '丢失', '自用', '其他']

/** Types of other income and other expense, each with the number of its icon. */
export const defaultIncomeTypes = [['服务费', '20'], ['利息收入', '15'], ['租金收入', '3'], ['废品收入', '13'], ['佣金收入', '32'], ['其他收入', '1']] as const
export const defaultExpenseTypes = [['房租', '3'], ['工资', '5'], ['水电费', '4'], ['运费', '2'], ['办公费', '10'], ['招待费', '6'], ['其他支出', '1']] as const
