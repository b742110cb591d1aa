/*
 * Checks the table by what it puts into the document. `draw` is the `renderCell` of the title
 * column, so its call count tells whether a row was drawn again or kept. `console.error` is
 * watched and kept silent, which lets one test read what a failing plugin reports. `table` fills
 * in the shared data and columns, so each test states only what differs.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provokedWarnings } from '../../../test-setup.ts'
import { toContextMenuOptions } from '../table-cells/table-context-menu.tsx'
import type { Column } from './columns.ts'
import type { PluginRecord, TablePlugin } from './plugins.ts'
import { Table, TableInner, type DataTableProps } from './table.tsx'

const report = vi.spyOn(console, 'error')
// `mockReset` drops the implementation along with the calls, so the silent one is put back after
// it. `void` matters too: Vitest runs a function returned from `beforeEach` as a cleanup, and a
// mock is a function.
beforeEach(() => void report.mockReset().mockImplementation(() => undefined))
afterEach(cleanup)

interface Chapter {
  id: number
  title: string
}

const draw = vi.fn(({ title }: Chapter) => title.toUpperCase())
const COLUMNS: Column<Chapter>[] = [
  { key: 'id', header: 'No.' },
  { key: 'title', header: 'Title', renderCell: draw },
]
const CHAPTERS = [
  { id: 1, title: 'lamp' },
  { id: 2, title: 'letter' },
]
const cells = () => screen.getAllByRole('cell').map((cell) => cell.textContent)
const table = (props: Partial<DataTableProps<Chapter>> = {}) => (
  <TableInner data={CHAPTERS} columns={COLUMNS} {...props} />
)

test('fields show as plain text, and what has none as nothing', () => {
  const item = { a: new Date(0), b: false, c: 7n, d: { x: 1 }, e: undefined }
  render(<Table data={[item]} />)
  expect(cells()).toEqual(['1970-01-01T00:00:00.000Z', 'false', '7', '', ''])
  expect(screen.getAllByRole('columnheader').map((header) => header.textContent)).toEqual([
    'A',
    'B',
    'C',
    'D',
    'E',
  ])
})

test('a row is drawn again only when its item says something else', () => {
  const { rerender } = render(table())
  draw.mockClear()
  // New item objects with equal fields and a new, empty plugin record: neither may cause a redraw.
  // Only the column list stays the same object.
  rerender(table({ data: CHAPTERS.map((chapter) => ({ ...chapter })), plugins: {} }))
  expect(draw).not.toHaveBeenCalled()
  // The first item gains a field that no column shows, and its row is still drawn again. The
  // second row is kept, so `draw` runs once.
  rerender(table({ data: [{ ...CHAPTERS[0], note: 'new' } as Chapter, ...CHAPTERS.slice(1)] }))
  expect(draw).toHaveBeenCalledOnce()
})

test('plugins run by name after each other, and a plugin record made anew changes nothing', () => {
  const mark = (sign: string): TablePlugin<Chapter> => ({
    transformBodyRow: (row) => ({
      ...row,
      htmlProps: { ...row.htmlProps, title: `${row.htmlProps.title ?? ''}${sign}` },
    }),
  })
  // Given as b, a on purpose: the title grows from '' to 'a' to 'ab' only if the names are sorted
  // first.
  const plugins = { b: mark('b'), a: mark('a') }
  const { rerender } = render(table({ plugins }))
  expect(screen.getAllByTitle('ab')).toHaveLength(2)
  draw.mockClear()
  rerender(table({ plugins: { ...plugins } }))
  expect(draw).not.toHaveBeenCalled()
})

test('a plugin that fails costs its own change and nothing else', () => {
  render(
    table({
      plugins: {
        broken: {
          transformBodyCell: (cell, { key }) => {
            if (key === 'title') throw new Error('no title today')
            return { ...cell, isContentSuppressed: true }
          },
        },
        wider: { transformBodyCell: (cell) => ({ ...cell, htmlProps: { title: 'kept' } }) },
      },
    }),
  )
  expect(cells()).toEqual(['', 'LAMP', '', 'LETTER'])
  // 'wider' runs after 'broken' and reaches all four cells, also the two for which 'broken' threw.
  expect(screen.getAllByTitle('kept')).toHaveLength(4)
  // Index 0 is the table's own style plugin, so the first one from the page has index 1.
  expect(report.mock.calls[0]?.join(' ')).toMatch(
    /^Table: Plugin at index 1 threw in transform:.*no title today/,
  )
})

test.each([{ transformBodyCel: draw }, { transformBodyCell: 'text' }])(
  '%o leaves the table as it is',
  (plugin) => {
    // The cast lets through what the types forbid: a misspelt hook name, and a hook that is no
    // function.
    render(table({ plugins: { mine: plugin } as unknown as PluginRecord<Chapter> }))
    expect(cells()).toEqual(['1', 'LAMP', '2', 'LETTER'])
    expect(provokedWarnings().join()).toContain('Plugin "mine"')
  },
)

test('actions of one group stand together; a checked one shows a check mark, a drawn label its id', () => {
  const options = toContextMenuOptions([
    { id: 'a1', label: 'A1', group: 'A', icon: 'menu', checked: true },
    { id: 'b', label: <b>B</b>, group: 'B' },
    { id: 'a2', label: 'A2', group: 'A', icon: 'menu' },
  ])
  // Reads a divider as its type and an action as its label. 'a2' moves up beside 'a1', and the
  // drawn label of 'b' gives way to its id.
  expect(
    options.map(
      (option) => ('type' in option ? option.type : undefined) ?? ('label' in option && option.label),
    ),
  ).toEqual(['A1', 'A2', 'divider', 'b'])
  expect(options[0]).toMatchObject({ icon: { props: { icon: 'check' } } })
  expect(options[1]).toMatchObject({ icon: 'menu' })
})
