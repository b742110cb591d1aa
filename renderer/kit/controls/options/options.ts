import type { ReactNode } from 'react'
import type { IconSlot } from '../../icon/icon.tsx'

// The options of all selectors, as pages write them, and the flat list of those that can be chosen. An
// option's place in that list is its flat index: the index that is highlighted and that element ids carry.

export interface OptionData {
  value: string
  /** Absent, the value itself. */
  label?: ReactNode
  description?: ReactNode
  icon?: IconSlot
  disabled?: boolean
  /** The same, as other controls call it. */
  isDisabled?: boolean
}

/** An option as the list and custom renderers get it; whatever else the page has written on it is still there. */
export type SelectableOption<Option extends OptionData = OptionData> = Option & { label: ReactNode }

interface DividerEntry {
  type: 'divider'
}

interface SectionEntry<Option extends OptionData = OptionData> {
  type: 'section'
  title?: string
  options: readonly (string | Option)[]
}

export type OptionEntry<Option extends OptionData = OptionData> =
  | string
  | Option
  | DividerEntry
  | SectionEntry<Option>

export function isDivider(entry: OptionEntry): entry is DividerEntry {
  return typeof entry === 'object' && 'type' in entry && entry.type === 'divider'
}

export function isSection(entry: OptionEntry): entry is SectionEntry {
  return typeof entry === 'object' && 'type' in entry && entry.type === 'section'
}

export function isOptionData(entry: OptionEntry): entry is string | OptionData {
  return typeof entry === 'string' || !('type' in entry)
}

export function normalizeOption(option: string | OptionData): SelectableOption {
  if (typeof option === 'string') return { value: option, label: option }
  return { ...option, label: option.label ?? option.value }
}

export function isOptionDisabled({ disabled, isDisabled }: OptionData): boolean {
  return disabled === true || isDisabled === true
}

export function getSelectableOptions(entries: readonly OptionEntry[]): SelectableOption[] {
  return entries.flatMap((entry) => {
    if (isOptionData(entry)) return [normalizeOption(entry)]
    return isSection(entry) ? entry.options.map(normalizeOption) : []
  })
}

/** What an option is found by. A label that is more than text has none, and its value stands in. */
export function optionText({ label, value }: OptionData): string {
  return typeof label === 'string' ? label : value
}

export function optionMatchesQuery(option: OptionData, query: string): boolean {
  return query === '' || optionText(option).toLowerCase().includes(query.toLowerCase())
}

export function filterOptionsByQuery<Option extends OptionData>(
  options: readonly Option[],
  query: string,
): readonly Option[] {
  return query === '' ? options : options.filter((option) => optionMatchesQuery(option, query))
}
