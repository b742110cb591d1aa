/*
 * Checks how entries become the lines of a list under a query, and how plain strings and partial
 * options are filled in.
 */
import { expect, test } from 'vitest'
import { getOptionLines } from './option-lines.ts'
import { getSelectableOptions, type OptionEntry } from './options.ts'

/**
 * The untitled section yields no heading. Its description contains "light", yet that query leaves
 * it out, so descriptions are not searched.
 */
const ENTRIES: OptionEntry[] = [
  'Lantern',
  { type: 'divider' },
  { type: 'section', title: 'Places', options: [{ value: 'bay', label: 'Heron Bay' }, 'Lighthouse'] },
  { type: 'section', options: [{ value: 'lin', label: 'Lin', description: 'keeps the light' }] },
]

const read = (query: string) =>
  getOptionLines(ENTRIES, query).map((line) => {
    if (line.kind === 'option') return `${line.index} ${line.option.value}`
    // Headings show their title; a divider belongs to no section and shows its kind.
    return line.section?.title ?? line.kind
  })

test.each([
  ['', ['0 Lantern', 'divider', 'Places', '1 bay', '2 Lighthouse', '3 lin']],
  ['LIGHT', ['Places', '0 Lighthouse']],
  ['bay', ['Places', '0 bay']],
  ['storm', []],
])('the query %j leaves %j, counted anew', (query, lines) => {
  expect(read(query)).toEqual(lines)
})

test('every option gets a label and keeps what else is on it', () => {
  const option = { value: 'bay', chapters: 12 }
  expect(getSelectableOptions(['Lantern', option])).toEqual([
    { value: 'Lantern', label: 'Lantern' },
    { value: 'bay', label: 'bay', chapters: 12 },
  ])
})
