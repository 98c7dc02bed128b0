import { shallowRef } from 'vue'
import { unitTxt } from '#src/app/language.ts'
import { httpProduct } from '#src/datas/product.ts'
import { storage } from '#src/runtime/storage.ts'
import { getUnitName } from '#src/utils/names.ts'

/** Returns a function that finds a unit's name. It uses the stored units first, then the latest from the server. */
export const useUnitNames = (): ((id: number) => string) => {
  const units = shallowRef(storage.get('unitList'))
  void httpProduct.getUnits().then(({ ret, Data }) => { if (ret === 200 && Data) units.value = Data })
  return (id: number) => unitTxt(getUnitName(id, units.value))
}
