import { areaList } from '@vant/area-data'
import type { Area, Industry } from '#model/store.ts'

const splitAndNumber = (names: string) => names.split(' ').map((name, index) => ({ id: index + 1, name }))

export const industries: Industry[] = splitAndNumber('服装鞋帽 食品酒水 日用百货 五金建材 家用电器 手机数码 母婴用品 美容化妆 文具办公 汽车配件 家居家具 水果生鲜 药品保健 宠物用品 礼品饰品 化工农资 其他行业')
  .map(({ id, name }) => ({ IndustryID: id, IndustryName: name }))

export const expressCompanies = splitAndNumber('顺丰速运 中通快递 圆通速递 申通快递 韵达快递 极兔速递 京东快递 邮政EMS 德邦快递 百世快运 安能物流 跨越速运 自己配送 其他')
  .map(({ id, name }) => ({ ExpressCompanyID: id, ExpressCompanyName: name }))

/** Provinces, cities and counties. The first two digits of a code are its province, the next two its city. */
export const areas: Area[] = [areaList.province_list, areaList.city_list, areaList.county_list].flatMap((level, depth) =>
  Object.entries(level).map(([code, AreaName]) => ({
    Code: Number(code),
    ParentCode: depth ? Number(code.slice(0, 2 * depth).padEnd(6, '0')) : 1,
    AreaName,
  })))
