import {
  isDivider,
  isSection,
  normalizeOption,
  optionMatchesQuery,
  type OptionData,
  type OptionEntry,
  type SelectableOption,
} from './options.ts'

/** The section that a line belongs to, by its place among the entries. */
export interface LineSection {
  place: number
  title?: string
}

/** One line of an open list. */
export type OptionLine = { section?: LineSection } & (
  | { kind: 'divider' }
  | { kind: 'heading' }
  | { kind: 'option'; option: SelectableOption; index: number }
)

/** Puts the options of a section, or between two dividers, into another order. */
type Arrange = (options: readonly SelectableOption[]) => readonly SelectableOption[]

/**
 * Lays entries out as lines, from top to bottom. A query leaves out dividers, and sections without a match.
 * Options count from `firstIndex`, for a list with rows of its own above them.
 */
export function getOptionLines(
  entries: readonly OptionEntry[],
  query: string,
  arrange: Arrange = (options) => options,
  firstIndex = 0,
): OptionLine[] {
  const lines: OptionLine[] = []
  let index = firstIndex
  let run: SelectableOption[] = []
  const endRun = (section?: LineSection) => {
    for (const option of arrange(run)) lines.push({ kind: 'option', option, index: index++, section })
    run = []
  }
  const gather = (option: string | OptionData) => {
    const normalized = normalizeOption(option)
    if (optionMatchesQuery(normalized, query)) run.push(normalized)
  }

  entries.forEach((entry, place) => {
    if (isDivider(entry)) {
      endRun()
      if (query === '') lines.push({ kind: 'divider' })
    } else if (isSection(entry)) {
      endRun()
      const section = { place, title: entry.title }
      entry.options.forEach(gather)
      if (run.length > 0 && entry.title) lines.push({ kind: 'heading', section })
      endRun(section)
    } else gather(entry)
  })
  endRun()
  return lines
}

/** The options of the lines, each at its flat index less `firstIndex`. */
export function getLineOptions(lines: readonly OptionLine[]): SelectableOption[] {
  return lines.flatMap((line) => (line.kind === 'option' ? [line.option] : []))
}
