import type { Area, Store } from '#model/store.ts'
import type { User } from '#model/user.ts'
import { getLanguage } from '#src/app/language.ts'
import { mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** Who receives deliveries for the store, and where. */
export interface Delivery {
  name: string
  tel: string
  /** Province, city and county in China, as far as they are chosen. */
  places: string[]
  address: string
}

export const areaLevels = txt([
  { label: '省', missing: '请选择省份' },
  { label: '市', missing: '请选择市区' },
  { label: '区/县', missing: '请选择区/县' },
])

/** The record joins province, city, county and street with commas. The street can contain commas too. */
export const toReceiver = ({ DeliveryMan, DeliveryMobile, DeliveryAddress }: Store, user?: Pick<User, 'UserName' | 'Mobile'>): Delivery => {
  const parts = DeliveryAddress ? DeliveryAddress.split(',') : []
  return {
    name: DeliveryMan || user?.UserName || '',
    tel: DeliveryMobile || user?.Mobile || '',
    places: parts.slice(0, areaLevels.length).filter(Boolean),
    address: parts.slice(areaLevels.length).join(','),
  }
}

export const toStoreFields = ({ name, tel, places, address }: Delivery) =>
  ({ DeliveryMan: name, DeliveryMobile: tel, DeliveryAddress: [...areaLevels.map((_level, depth) => places[depth]), address].join(',') })

/** The areas one level below `places`, which go from the province down. Without any, all provinces. */
export const findAreasBelow = (areas: readonly Area[], places: readonly string[]) => {
  const rowsOf = (parent?: number) => areas.filter(({ ParentCode }) => ParentCode === parent)
  return places.reduce((rows, place) => rowsOf(rows.findLast(({ AreaName }) => AreaName === place)?.Code), rowsOf(1))
}

/**
 * With the app in Chinese, every address counts as Chinese. In other languages, an address without a province is abroad, and
 * `address` holds all of it.
 */
export const isChineseAddress = ({ places }: Delivery) => !getLanguage().hasWordSpaces || places.length > 0

/** An unchanged phone number is accepted, even if it isn't valid. */
export const deliveryError = (delivery: Delivery, stored?: Pick<Delivery, 'tel'>) => {
  const { name, tel, places, address } = delivery
  if (!name.trim()) return txt('收货人不能为空')
  if (!mayKeepMobile(tel.trim(), stored?.tel)) return txt('请填写正确的手机号码')
  const missing = isChineseAddress(delivery) && areaLevels.find((_level, depth) => !places[depth])
  if (missing) return missing.missing
  if (!address.trim()) return txt('详细地址不能为空')
}
