import type { PageQuery } from '#model/reply.ts'
import type { ExpressCompany } from '#model/sales.ts'
import type { Area, DevelopmentEnquiry, Industry, SystemNotice } from '#model/store.ts'
import { createCachedRead } from '#src/datas/cache.ts'
import { anonymous, get, post } from '#src/datas/http.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    industrys: Industry[]
    areabaseList: Area[]
    expressCompanys: ExpressCompany[]
  }
}

export const httpSystem = {
  getAreabaseList: createCachedRead('areabaseList', '/system/areabase/list'),
  getIndustrys: createCachedRead('industrys', '/industrys'),
  expressCompanys: createCachedRead('expressCompanys', '/expresscompanys'),
}

export const httpNoticeSystem = {
  postNotices: (query: PageQuery) => post<SystemNotice[]>('/notices/0/-1', query),
  getNotice: (noticeID: number) => get<SystemNotice>(`/notice/${noticeID}`),
}

export const httpShopDevelopConsult = {
  creatShopDevelop: (enquiry: DevelopmentEnquiry) => anonymous.post('/openapi/shopdevelopconsult', enquiry),
}
