import { shallowRef } from 'vue'

export interface Choice<T> {
  value: T
  text: string
  /** Small text below the choice, which explains it. */
  note?: string
}

interface ChoiceQuestion {
  kind: 'choice'
  title?: string
  choices: Omit<Choice<unknown>, 'value'>[]
  /** Index of the current choice; -1 = none. */
  current: number
  answer: (position?: number) => void
}

interface DateQuestion {
  kind: 'date'
  title?: string
  value: string
  min?: string
  max?: string
  answer: (day?: string) => void
}

/** The question that `ChoiceSheet` shows at the moment. */
export const currentQuestion = shallowRef<ChoiceQuestion | DateQuestion>()

const replaceOpenQuestion = (next: ChoiceQuestion | DateQuestion) => {
  currentQuestion.value?.answer()
  currentQuestion.value = next
}

/** Lets the user tap one of several choices. Returns nothing if the sheet was closed. */
export const choose = <T>(choices: Choice<T>[], { title, value }: { title?: string, value?: T } = {}) =>
  new Promise<T | undefined>(resolve => replaceOpenQuestion({
    kind: 'choice',
    title,
    choices,
    current: choices.findIndex(choice => choice.value === value),
    answer: position => resolve(position === undefined ? undefined : choices[position]?.value),
  }))

interface DateOptions {
  title?: string
  min?: string
  max?: string
}

/** Lets the user choose a date (YYYY-MM-DD). Returns nothing if the sheet was closed. */
export const chooseDate = (value = '', options: DateOptions = {}) =>
  new Promise<string | undefined>(answer => replaceOpenQuestion({ kind: 'date', value, answer, ...options }))
