import { computed, reactive, watch } from 'vue'
import type { CustomerPageQuery } from '#model/customer.ts'
import { choicesTxt } from '#src/app/language.ts'
import { choose } from '#src/components/choose.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { inputTimer } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

const types = txt([{ value: -1, text: '全部' }, { value: 1, text: '批发' }, { value: 0, text: '零售' }] as const)

/**
 * The search above a list of customers: by name or phone number, and by kind of customer. `restartList` loads the list
 * again. `hint` is the placeholder for searches by name.
 */
export const useCustomerSearch = (restartList: () => Promise<void>, hint: string) => {
  const searches = txt([
    { value: 'CustomerName', text: '客户', hint },
    { value: 'Mobile', text: '电话', hint: '搜索电话号码' },
  ] as const)
  const state = usePageState({
    searchTxt: '',
    searchBy: 'CustomerName' as 'CustomerName' | 'Mobile',
    /** Sent to the server with each request for the list. */
    query: { CustomerName: '', Mobile: '', CustomerType: -1 as CustomerPageQuery['CustomerType'] },
  }, 'search')

  watch(() => state.searchTxt, text => {
    state.query[state.searchBy] = text
    inputTimer(restartList)
  })

  return reactive({
    state,
    by: computed(() => searches.find(({ value }) => value === state.searchBy) ?? searches[0]),
    typeName: computed(() => types.find(({ value }) => value === state.query.CustomerType)?.text ?? txt('代理')),
    /**
     * The text that the list was searched for. After a switch between name and phone number it is empty until the next key
     * press, though the field still shows a text.
     */
    text: computed(() => state.query[state.searchBy]),
    /**
     * Asks whether to search by name or by phone number. After the answer the text stays in the field, but isn't searched for
     * until the next key press.
     */
    selectSearch: async () => {
      const chosen = await choose(choicesTxt(searches), { value: state.searchBy })
      if (!chosen) return
      state.searchBy = chosen
      Object.assign(state.query, { CustomerName: '', Mobile: '' })
    },
    selectType: async () => {
      const CustomerType = await choose(choicesTxt(types), { value: state.query.CustomerType })
      if (CustomerType === undefined) return
      state.query.CustomerType = CustomerType
      await restartList()
    },
  })
}
