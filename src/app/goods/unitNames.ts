import { shallowRef } from 'vue'
import { unitTxt } from '#src/app/language.ts'
import { httpProduct } from '#src/datas/product.ts'
import { storage } from '#src/runtime/storage.ts'
import { getUnitName } from '#src/utils/names.ts'

/** Finds the names of units; they follow once the server has told them. */
export const useUnitNames = () => {
  const units = shallowRef(storage.get('unitList'))
  void httpProduct.getUnits().then(({ ret, Data }) => { if (ret === 200 && Data) units.value = Data })
  return (id: number) => unitTxt(getUnitName(id, units.value))
}
