import { isOptionDisabled, type SelectableOption } from '../options/options.ts'

/** The value of the row that stands for all others. No page has an option of this name. */
export const SELECT_ALL = '__qvl_select_all__'

interface AllSelection {
  /** Every option that can be chosen is. */
  isWhole: boolean
  state: 'checked' | 'unchecked' | 'indeterminate'
}

export function describeAll(
  options: readonly SelectableOption[],
  selected: ReadonlySet<string>,
): AllSelection {
  const enabled = options.filter((option) => !isOptionDisabled(option))
  const isWhole = enabled.length > 0 && enabled.every(({ value }) => selected.has(value))
  const isAny = options.some(({ value }) => selected.has(value))
  return { isWhole, state: isWhole ? 'checked' : isAny ? 'indeterminate' : 'unchecked' }
}

/** Chooses every option that can be chosen, or none of them when all are; others keep their state. */
export function toggleAll(options: readonly SelectableOption[], values: readonly string[]): string[] {
  const enabled = new Set(options.flatMap((option) => (isOptionDisabled(option) ? [] : [option.value])))
  const others = values.filter((value) => !enabled.has(value))
  return describeAll(options, new Set(values)).isWhole ? others : [...others, ...enabled]
}

/** Puts what was chosen when the list opened before the rest. Toggling then moves nothing under the pointer. */
export function selectedFirst(selected: ReadonlySet<string>) {
  return (options: readonly SelectableOption[]): SelectableOption[] => [
    ...options.filter(({ value }) => selected.has(value)),
    ...options.filter(({ value }) => !selected.has(value)),
  ]
}
