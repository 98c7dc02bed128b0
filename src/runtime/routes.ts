import { txt } from '#src/utils/txt.ts'

interface Route {
  /** Without a title the page shows "首页". */
  title?: string
  /** On this page the back button leaves the app. */
  isQuit?: boolean
  /** The title is a name, which is never translated. */
  isTitleName?: boolean
  barColor?: string
  redirect?: string
  /** The page has no content, and no link leads to it. */
  isEmpty?: boolean
}

export const defaultTitle = txt('首页')
export const firstPage = '/pages/login/login'

/** Every page of the app. The file of a page is `src/` + its route + `.vue`. */
const everyRoute = txt({
  // Sign-in and onboarding
  'pages/login/login': { title: '登录', isQuit: true },
  'pages/login/register': { title: '注册' },
  'pages/login/wxLoginCheck': { title: '绑定手机' },
  'pages/login/forget/forgetPasswd': { title: '手机号找回密码' },
  'pages/login/forget/resetPasswd': { title: '填写新密码' },
  'pages/login/register/notMessage': { title: '没有收到验证码？' },
  'pages/login/userProtocol/userProtocol': { title: '用户协议' },
  'pages/login/userProtocol/secret': { title: '隐私政策' },
  'pages/store/store': { title: '创建店铺' },
  'pages/ads/referrer': { title: 'Vantrel' },

  // Home screen and its pages
  'pages/index/index': { isTitleName: true },
  'pages/index/webpage': {},
  'pages/index/dateFilter/dateFilter': {},
  'pages/index/functionModule/functionModule': { title: '首页配置' },

  // Billing, pickers and expense claims
  'pages/index/billing/billing': { title: '销售出货' },
  'pages/index/billing/combo': {},
  'pages/index/billing/express': { title: '快递单' },
  'pages/index/billing/otherMore/otherMore': {},
  'pages/index/billing/otherMore/otherMoreAdd': {},
  'pages/index/billing/relevancePurchasePay/detail': { title: '关联进货单' },
  'pages/index/billing/relevancePurchasePay/relevanceList': { title: '关联进货单' },
  'pages/index/billing/relevanceSalesOrder/detail': { title: '关联销售单' },
  'pages/index/billing/relevanceSalesOrder/relevanceSalesOrder': { title: '关联销售单' },
  'pages/index/billing/salesOrder/salesOrder': {},
  'pages/index/billing/selectGoods/selectGoods': { title: '选择货品' },
  'pages/index/billing/selectGuest/selectGuest': { title: '选择客户' },
  'pages/index/billing/selectInventoryProduct/selectInventoryProduct': {},
  'pages/index/billing/selectOtherExpend/selectOtherExpend': { title: '其他支出' },
  'pages/index/billing/selectOtherIncome/selectOtherIncome': { title: '其他收入' },
  'pages/index/billing/selectSupplier/selectSupplier': { title: '选择供应商' },
  'pages/index/billing/selectUser/selectUser': { title: '选择业务员' },
  'pages/index/billing/useTemplate/useTemplate': { title: '调用模板' },
  'pages/index/billing/myExpenses/myExpenses': { title: '' },
  'pages/index/billing/myExpenses/otherMore': { title: '' },
  'pages/index/billing/myExpenses/otherMoreAdd': { title: '' },

  // Customers
  'pages/index/guest/guest': { title: '客户管理' },
  'pages/index/guest/guestDirectTrain': {},
  'pages/index/guest/crud/add': { title: '添加客户' },
  'pages/index/guest/crud/checkAccount': { title: '对账单' },
  'pages/index/guest/crud/detail': { title: '客户详情' },
  'pages/index/guest/crud/setting': {},
  'pages/index/guest/crud/tagSetting': { title: '设置标签' },
  'pages/index/guest/setting/setting': { title: '客户设置' },

  // Reservations
  'pages/index/orderList/countDetail': {},
  'pages/index/orderList/orderList': { title: ' 预订单列表' },
  'pages/index/orderList/crud/edit': { title: ' 编辑销售订单' },
  'pages/index/orderList/crud/orderInfo': { title: ' 销售订单详情' },
  'pages/index/orderList/sendGoods/sendGoods': { title: ' 订单发货' },

  // Suppliers
  'pages/index/supplier/supplier': { title: '供应商管理' },
  'pages/index/supplier/crud/add': { title: '添加供应商' },
  'pages/index/supplier/crud/detail': { title: '供应商详情' },
  'pages/index/supplier/crud/setting': {},

  // Products, promotions and quotations
  'pages/goods/goods': { title: '货品维护' },
  'pages/goods/goodsDirectTrain': {},
  'pages/goods/crud/offerDetail': { title: '推广开单' },
  'pages/goods/crud/promotionOffer': { title: '推广生成' },
  'pages/goods/crud/offer': { title: '货品报价' },
  'pages/goods/crud/wxAuth': { title: '微信授权' },
  'pages/goods/BindingMobile/BindingMobile': { title: '绑定手机' },
  'pages/goods/crud/detail': { title: '货品详情' },
  'pages/goods/select/brand': { title: '货品品牌' },
  'pages/goods/select/selectUnit': { title: '货品单位' },
  'pages/goods/select/selectType': { title: '货品类别' },
  'pages/goods/select/addType': { title: '新增货品类别' },
  'pages/goods/crud/add': { title: '新增货品' },
  'pages/goods/quotation/quotationBilling': { title: '推广开单' },
  'pages/goods/quotation/quotation': { title: '推广开单' },
  'pages/goods/quotation/detail': { title: '商品介绍' },
  'pages/goods/crud/shareOffer': { title: '推广分享' },
  'pages/goods/quotation/sendQuotation': { title: '分享推广单' },
  'pages/goods/crud/preview': { title: '预览' },
  'pages/goods/reportLoss/reportLoss': { title: '报损' },
  'pages/goods/setting/setting': { title: '货品设置' },
  'pages/goods/entryRecord/entryRecord': {},

  // Pages without content
  'pages/report/pages/index/billing/combo': { isEmpty: true },
  'pages/report/pages/index/billing/billing': { isEmpty: true },
  'pages/report/pages/index/billing/otherMore/otherMoreAdd': { isEmpty: true },
  'pages/report/pages/detail/sales/salePayment/salePayment': { isEmpty: true },
  'pages/report/pages/detail/purchases/salePayment/salePayment': { isEmpty: true },
  'pages/report/pages/detail/purchases/returnOrder/returnOrder': { isEmpty: true },
  'pages/report/pages/detail/purchases/purchaseOrder/purchaseOrder': { isEmpty: true },
  'pages/report/pages/detail/purchases/purchaseOrder/purchaseReserveOrder': { isEmpty: true },
  'pages/report/pages/detail/sales/saleOrder/saleOrder': { isEmpty: true },
  'pages/report/pages/detail/funds/income/income': { isEmpty: true },
  'pages/report/pages/printBarcode/printBarcode': { isEmpty: true },
  'pages/report/pages/printBarcode/selectBarcodePrint': { isEmpty: true },
  'pages/report/pages/printBarcode/BarcodeSetting': { isEmpty: true },
  'pages/report/pages/login/userProtocol/userProtocol': { isEmpty: true },
  'pages/report/pages/customer/memberLogs/memberLogs': { isEmpty: true },
  'pages/report/pages/detail/funds/expense/expense': { isEmpty: true },
  'pages/report/pages/lottery/index': { isEmpty: true },
  'pages/report/pages/share/checkOrder': { isEmpty: true },
  'pages/report/pages/share/shareSalesOrder': { isEmpty: true },
  'pages/report/pages/share/shareQrcode': { isEmpty: true },
  'pages/report/pages/turntableLottery/turntableLottery': { isEmpty: true },
  'pages/detail/baoxiao/baoxiao': { title: '', isEmpty: true },
  'pages/detail/baoxiao/baoxiaodan/baoxiaodan': { title: '全部报销单', isEmpty: true },

  // Reports
  'pages/report/pages/report/report': { redirect: 'pages/report/pages/report/incomeAnalyze/incomeAnalyze' },
  'pages/report/pages/report/reportLossStat/reportLossList': {},
  'pages/report/pages/report/reportLossStat/reportLossStat': {},
  'pages/report/pages/report/reportInventoryWarning/reportInventoryWarning': {},
  'pages/report/pages/report/reportLossStat/detail': {},
  'pages/report/pages/report/memberChargeStat/More': {},
  'pages/report/pages/report/memberConsumptionStat/More': {},
  'pages/report/pages/report/saleAchieveStat/saleAchieveStat': {},
  'pages/report/pages/report/saleAchieveStat/detail': {},
  'pages/report/pages/report/incomeAnalyze/incomeAnalyze': {},
  'pages/report/pages/report/reportType': {},
  'pages/report/pages/report/expenseAnalyze/expenseAnalyze': {},
  'pages/report/pages/report/saleCount/saleCount': {},
  'pages/report/pages/report/purchaseCount/purchaseCount': {},
  'pages/report/pages/report/profitStat/profitStat': {},
  'pages/report/pages/report/memberConsumptionStat/memberConsumptionStat': {},
  'pages/report/pages/report/memberChargeStat/memberChargeStat': {},
  'pages/report/pages/report/purchaseCount/detail': {},
  'pages/report/pages/report/saleCount/detail': {},
  'pages/report/pages/report/receivableArrears/detail': { redirect: 'pages/index/guest/guest' },
  'pages/report/pages/report/receivableBill/detail': { redirect: 'pages/detail/detail' },
  'pages/report/pages/report/payableArrears/detail': { redirect: 'pages/index/supplier/supplier' },
  'pages/report/pages/report/payableBill/detail': { redirect: 'pages/detail/detail' },
  'pages/report/pages/report/profitStat/profitStatInfo/profitStatInfo': {},
  'pages/report/pages/report/profitStat/profitStatMore': {},
  'pages/report/pages/report/memberConsumptionStat/Info/Info': {},
  'pages/report/pages/report/memberChargeStat/Info/Info': {},
  'pages/report/pages/report/saleCount/detailFlow': {},
  'pages/report/pages/report/purchaseCount/detailFlow': {},
  'pages/report/pages/report/saleCount/detailRanking': {},
  'pages/report/pages/report/incomeAnalyze/incomeInfo': {},
  'pages/report/pages/report/expenseAnalyze/expenseInfo': {},
  'pages/report/pages/report/goodsCount/goodsCount': {},

  // Personal centre, administration, templates and quotations
  'pages/personal/pages/personal/quotation/quotation': { title: '客户报价' },
  'pages/personal/pages/personal/messageSetting/messageSetting': { title: '短信设置' },
  'pages/personal/pages/personal/systemNotice/systemNotice': { title: '公告' },
  'pages/personal/pages/personal/personal': { title: '个人中心' },
  'pages/personal/pages/personal/templateManage/SalesTemplate/addSalesTemplate': { title: '添加销售模板' },
  'pages/personal/pages/personal/templateManage/SalesTemplate/editSalesTemplate': { title: '编辑销售模板' },
  'pages/personal/pages/personal/templateManage/ReserveTemplate/addReserveTemplate': { title: '添加预订单模板' },
  'pages/personal/pages/personal/templateManage/ReserveTemplate/editReserveTemplate': { title: '编辑预订单模板' },
  'pages/personal/pages/personal/address/seletedAddress': { title: '收货地址' },
  'pages/personal/pages/personal/address/settingAddress': { title: '编辑收货地址' },
  'pages/personal/pages/personal/followCustomer/followCustomer': { title: '跟进客户' },
  'pages/personal/pages/personal/followCustomer/followRecord': { title: '跟进记录' },
  'pages/personal/pages/personal/userManage/userManage': { title: '员工管理' },
  'pages/personal/pages/personal/wxInvite/wxInviteVerify': { title: 'Vantrel邀请' },
  'pages/personal/pages/personal/wxInvite/wxInvite': { title: 'Vantrel邀请' },
  'pages/personal/pages/personal/storeList/storeList': { title: '选择门店' },
  'pages/personal/pages/personal/storeList/creatBrand/creatBrand': { title: '添加门店' },
  'pages/personal/pages/personal/memberSetting/memberRecharge': { title: '会员充值' },
  'pages/personal/pages/personal/memberSetting/memberSetting': { title: '会员设置' },
  'pages/personal/pages/personal/systemNotice/noticeInfo': { title: '公告' },
  'pages/personal/pages/personal/account/account': { title: '资金账户' },
  'pages/personal/pages/personal/account/transfer': {},
  'pages/personal/pages/personal/consultation/consultation': { title: '小程序开发咨询', barColor: '#30A5AC' },
  'pages/personal/pages/personal/aboutUs/aboutUsCompany': { title: '公司介绍' },
  'pages/personal/pages/personal/security/stort/stort': { title: '店铺信息' },
  'pages/personal/pages/personal/security/passwd/passwd': { title: '修改密码' },
  'pages/personal/pages/personal/security/delUser/delUser': { title: '注销账号' },
  'pages/personal/pages/personal/security/delUser/delUserConfirm': { title: '注销账号' },
  'pages/personal/pages/personal/security/security': { title: '账户与安全' },
  'pages/personal/pages/personal/security/stort/industry': { title: '选择行业' },
  'pages/personal/pages/personal/security/stort/business': { title: '选择经营方式' },
  'pages/personal/pages/personal/security/name/name': { title: '修改姓名' },
  'pages/personal/pages/personal/aboutUs/aboutUs': { title: '关于我们' },
  'pages/personal/pages/personal/userManage/phoneAdd/phoneAdd': {},
  'pages/personal/pages/personal/quotation/customerQuotation/customerQuotation': { title: '客户报价' },
  'pages/personal/pages/personal/quotation/customerQuotation/add': { title: '新增商品报价' },
  'pages/personal/pages/personal/quotation/customerQuotation/selected': { title: '选择商品' },
  'pages/personal/pages/personal/quotation/customerQuotation/detail': { title: '价格变动历史' },
  'pages/personal/pages/personal/quotation/customerQuotation/customerQuotationTemplate': { title: '客户报价' },
  'pages/personal/pages/personal/quotation/customerQuotation/selectQuotationGoods': { title: '选择货品' },
  'pages/personal/pages/personal/quotation/customerQuotation/quotationTemplateList': { title: '模板管理' },
  'pages/personal/pages/personal/templateManage/templateType': { title: '模板管理' },
  'pages/personal/pages/personal/templateManage/templateManage': { title: '模板管理' },
  'pages/personal/pages/personal/templateManage/CustomerOffer/CustomerOffer': { title: '模板管理' },
  'pages/personal/pages/personal/templateManage/CustomerOffer/CustomerOfferTemplate': {},
  'pages/personal/pages/personal/templateManage/CustomerOffer/editTemplate': { title: '编辑模板' },
  'pages/personal/pages/personal/templateManage/CustomerOffer/selectGoods': { title: '选择货品' },
  'pages/personal/pages/personal/templateManage/CustomerOffer/addTemplate': { title: '添加报价模板' },
  'pages/personal/pages/personal/account/add': {},
  'pages/personal/pages/personal/account/flow': {},
  'pages/personal/pages/personal/security/mobile/upMobile': { title: '手机验证' },
  'pages/personal/pages/personal/security/mobile/mobile': { title: '绑定手机号' },
  'pages/personal/pages/personal/systemSetting/settings': { title: '系统设置' },
  'pages/personal/pages/personal/systemSetting/languageSetting/languageSetting': { title: '语言切换' },

  // Mall orders
  'pages/personal/pages/myshop/detail': { title: '商城单据' },
  'pages/personal/pages/myshop/order/send/send': { title: '填写发货信息' },
  'pages/personal/pages/myshop/order/detail/detail': { title: '订单详情' },

  // Warehouses and assembly
  'pages/warehouse/warehouse': { title: '仓库管理' },
  'pages/warehouse/warehouseSetting/warehouseSetting': { title: '仓库设置' },
  'pages/warehouse/newWarehouse/newWarehouse': { title: '创建仓库' },
  'pages/warehouse/warehouseDetail/warehouseDetail': { title: '调拨单' },
  'pages/warehouse/orderScreen/orderScreen': { title: '查找' },
  'pages/warehouse/allocationBilling/allocationBilling': { title: '调拨开单' },
  'pages/warehouse/allocationDetail/allocationDetail': { title: '调拨详情' },
  'pages/warehouse/newOutOrInOrder/newOutOrInOrder': { title: '' },
  'pages/warehouse/doneOutInStockDetail/doneOutInStockDetail': { title: '' },
  'pages/warehouse/waitOutInStockDetail/waitOutInStockDetail': { title: '' },
  'pages/warehouse/newWarehouseGoodsList/newWarehouseGoodsList': { title: '' },
  'pages/warehouse/selectWarehouse/selectWarehouse': { title: '选择仓库' },
  'pages/assemble/assemble': { title: '组合拆分' },
  'pages/assemble/productassemble/productassemble': { title: '组合/拆分' },
  'pages/assemble/setGoodParts/setGoodParts': { title: '设置货品零件' },
  'pages/assemble/assembleInfo/assembleInfo': { title: '详情' },

  // Documents
  'pages/detail/detail': { title: '单据' },
  'pages/detail/sales/returnOrder/returnOrder': { title: '查看退货单' },
  'pages/detail/sales/saleOrder/saleOrder': { title: '查看销售单' },
  'pages/detail/sales/salePayment/salePayment': { title: '编辑收款单' },
  'pages/detail/purchases/purchaseOrder/purchaseOrder': { title: '查看采购单' },
  'pages/detail/purchases/purchaseOrder/purchaseReserveOrder': { title: '查看采购单' },
  'pages/detail/purchases/returnOrder/returnOrder': { title: '查看退货单' },
  'pages/detail/purchases/salePayment/salePayment': { title: '编辑付款单' },
  'pages/detail/offerOrder/otherOfferOrder/otherOfferOrder': { title: '客户订单详情' },
  'pages/detail/offerOrder/selfOfferOrder/selfOfferOrder': { title: '已下单详情' },
  'pages/detail/offer/handOffer/handOffer': { title: '详细' },
  'pages/detail/offer/receiveOffer/receiveOffer': { title: '推广开单' },
  'pages/detail/inventory/inventory': {},
  'pages/detail/funds/expense/expense': { title: '查看支出单' },
  'pages/detail/funds/income/income': { title: '查看收入单' },
  'pages/detail/baoxiao/yibaoxiao/yibaoxiao': { title: '已报销' },
  'pages/detail/baoxiao/weibaoxiao/weibaoxiao': { title: '未报销' },

  // Member log, sharing and printing
  'pages/customer/memberLogs/memberLogs': {},
  'pages/share/shareSalesOrder': { title: '转发订单' },
  'pages/share/shareQrcode': { title: '二维码' },
  'pages/print/print': { title: '打印' },
  'pages/print/selectPrint': { title: '搜索蓝牙打印机' },
  'pages/print/printSetting': { title: '设置' },
  'pages/printBarcode/printBarcode': { title: '打印条形码' },
  'pages/printBarcode/selectBarcodePrint': { title: '打印' },
  'pages/printBarcode/BarcodeSetting': { title: '设置' },
} satisfies Record<string, Route>)

/** For paths that may not exist: users type URLs and follow old links. */
export const routes: Partial<Record<string, Route>> = everyRoute

export type Path = `/${keyof typeof everyRoute}`

/** Path of a page, with or without a query. */
export type Url = Path | `${Path}?${string}`

export const isUrl = (text: string): text is Url =>
  text.startsWith('/') && Object.keys(everyRoute).includes(text.slice(1).replace(/\?.*/s, ''))
