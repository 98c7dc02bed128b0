/** Labels of number fields. If a number is too large, the refusal names its field. */
export const numberFieldLabels: Partial<Record<string, string>> = {
  Amount: '数量', Count: '数量', Price: '金额', TotalPrice: '金额', TotalPriceFinal: '金额', Pay: '金额', EarnestMoney: '订金',
  UnitCost: '库存成本价', PurchaseCost: '采购价', WholesalePrice: '批发价', RetailPrice: '零售价', AgentPrice: '代理价', MinStock: '最低库存', MaxStock: '最高库存',
  InitalReceivables: '应收款', Receivables: '应收款', InitalPayables: '应付款', Payables: '应付款',
  Balance: '当前余额', CardBalance: '当前余额', MemberPoints: '当前积分',
  GrantMoney: '赠送金额', GrantPoints: '赠送积分', Cost: '调拨费用', Expend: '组合费用', ExpressPrice: '快递运费', ScrapCount: '报损数量', NewStockAmount: '实存数量',
  Offer: '报价', OfferPrice: '商品报价', OfferCount: '报价数量', Point: '积分获得比例', PointMax: '最大可用积分',
}
