/*
 * Shows the kit's Table built in two ways, next to its empty states. AssetTable composes header,
 * rows and cells by hand, because it needs checkboxes, badges and context menus, and it keeps the
 * selection in a set of ids. The other tables pass generated chapters and the shared COLUMNS, and
 * let Table make the rows. LongTable holds back its rows until a button asks for them, so the five
 * thousand don't weigh on the first render.
 */
import * as stylex from '@stylexjs/stylex'
import { MapPin, Pencil, Plus, Table2, UserRound } from 'lucide-react'
import { useState } from 'react'
import {
  Badge,
  Button,
  CheckboxInput,
  EmptyState,
  pixel,
  proportional,
  Table,
  TableBody,
  TableCell,
  TableHeader,
  TableHeaderCell,
  TableRow,
  Text,
  type Column,
  type TableAction,
} from '../../kit/index.ts'
import { color, layout, radius, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Tables'

/**
 * The const assertion keeps kind as the union 'character' | 'place' instead of string, so a
 * mistyped comparison in the badge cells fails to compile. The ids serve as row keys and as
 * members of the selection set, and so must be unique.
 */
const ASSETS = [
  {
    id: 'shen',
    name: '沈渡',
    kind: 'character',
    setting: '替死人送信的女邮差，识字很晚',
    updated: '今天 21:07',
  },
  { id: 'lu', name: '陆见潮', kind: 'character', setting: '停航那年失踪的船长', updated: '昨天 23:12' },
  { id: 'island', name: '鹭屿', kind: 'place', setting: '每月只露出两次全貌的岛', updated: '12 月 29 日' },
] as const

/**
 * The finished field may be undefined but not left out, so whoever builds a Chapter has to decide
 * on it.
 */
interface Chapter {
  id: number
  title: string
  words: number
  finished: Date | undefined
}

/**
 * Keys match the fields of Chapter. Only words has its own renderCell, which groups digits in the
 * English way whatever the system's locale, so 1837 reads "1,837". The finished column leaves both
 * the Date and the undefined case to Table.
 */
const COLUMNS: Column<Chapter>[] = [
  { key: 'id', header: 'No.', width: pixel(72), align: 'end' },
  { key: 'title', header: 'Title', width: proportional(3, { minWidth: 200 }) },
  { key: 'words', header: 'Words', align: 'end', renderCell: ({ words }) => words.toLocaleString('en') },
  { key: 'finished', header: 'Finished', width: proportional(2, { minWidth: 200 }) },
]

/**
 * Derives each field from the index, so the content is the same on every load. Words run from 1800
 * to 2699: index 25 gives 925 % 900 = 25, hence 1825. Each index divisible by three, starting with
 * chapter 1, has no finish date. The others get day 1 + index % 300 counted from the start of
 * January; Date.UTC carries days past 31 into later months, and index 301 repeats the date of
 * index 1.
 */
const chapters = (count: number): Chapter[] =>
  Array.from({ length: count }, (_, index) => ({
    id: index + 1,
    title: `Chapter ${index + 1}`,
    words: 1800 + ((index * 37) % 900),
    finished: index % 3 ? new Date(Date.UTC(2026, 0, 1 + (index % 300))) : undefined,
  }))
/**
 * The keys do more than look up rows: LongTable uses them in its button labels, as its state and
 * as the table's aria-label. The short tables in Section slice copies from the first list, leaving
 * it intact.
 */
const LONG = { 'a hundred': chapters(100), 'five thousand': chapters(5000) }

export function Section() {
  return (
    <div {...stylex.props(styles.column)}>
      <AssetTable />
      <Table
        data={LONG['a hundred'].slice(0, 4)}
        columns={COLUMNS}
        density="spacious"
        dividers="grid"
        isStriped
        hasHover
        aria-label="With lines and stripes"
      />
      <div {...stylex.props(styles.narrow)}>
        <Table data={LONG['a hundred'].slice(0, 2)} columns={COLUMNS} aria-label="Wider than its place" />
      </div>
      <LongTable />
      <div {...stylex.props(styles.row)}>
        <EmptyState
          icon={Table2}
          title="No plotlines yet"
          description="Once a few chapters are written, the assistant will propose some too."
          actions={<Button label="New plotline" icon={Plus} />}
        />
        <EmptyState isCompact title="No tags" description="Tags gather what belongs together." />
      </div>
    </div>
  )
}

/**
 * The row's data-state and its checkbox both read from chosen, so highlight and tick can't
 * disagree. Opening a row through its context menu stores the name rather than the id, and the
 * line under the table appears once there is one.
 */
function AssetTable() {
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set(['shen']))
  const [opened, setOpened] = useState<string>()
  // Builds a new set each time, since React skips the update when it gets the same object back.
  // The id is first filtered out and then added again if chosen, which covers both directions:
  // from 'shen', choosing 'lu' gives 'shen', 'lu', and clearing 'shen' gives an empty set.
  // Starting from the previous ids keeps quick successive clicks from overwriting each other.
  const toggle = (id: string, isChosen: boolean) =>
    setChosen((ids) => new Set([...ids].filter((other) => other !== id).concat(isChosen ? id : [])))
  // Called from a function handed to the name cell, so the list is made when the menu wants it and
  // not for each row on render.
  const getActions = (name: string): TableAction[] => [
    { id: 'open', label: `Open ${name}`, group: 'open', onSelect: () => setOpened(name) },
    { id: 'delete', label: 'Delete', group: 'end', variant: 'destructive' },
  ]
  // The badge tests only for 'place'; any other kind takes the character's colour, icon and label.
  // A third kind in ASSETS would need its own branch in the three conditions.
  return (
    <div>
      <Table density="compact" hasHover textOverflow="truncate" aria-label="Story assets">
        <TableHeader>
          <TableRow isHeaderRow>
            <TableHeaderCell xstyle={styles.check}>
              <CheckboxInput label="All" isLabelHidden value="indeterminate" />
            </TableHeaderCell>
            <TableHeaderCell>名称</TableHeaderCell>
            <TableHeaderCell>类型</TableHeaderCell>
            <TableHeaderCell>核心设定</TableHeaderCell>
            <TableHeaderCell>更新</TableHeaderCell>
            <TableHeaderCell aria-label="Actions" />
          </TableRow>
        </TableHeader>
        <TableBody>
          {ASSETS.map(({ id, name, kind, setting, updated }) => (
            <TableRow key={id} data-state={chosen.has(id) ? 'selected' : undefined}>
              <TableCell xstyle={styles.check}>
                <CheckboxInput
                  label={name}
                  isLabelHidden
                  value={chosen.has(id)}
                  onChange={(isChosen) => toggle(id, isChosen)}
                />
              </TableCell>
              <TableCell contextMenuActions={() => getActions(name)}>
                <span className="manuscript">{name}</span>
              </TableCell>
              <TableCell>
                <Badge
                  variant={kind === 'place' ? 'green' : 'purple'}
                  icon={kind === 'place' ? MapPin : UserRound}
                  label={kind === 'place' ? '地点' : '角色'}
                />
              </TableCell>
              <TableCell>{setting}</TableCell>
              <TableCell>{updated}</TableCell>
              <TableCell>
                <Button label={`Edit ${name}`} icon={Pencil} isIconOnly size="sm" variant="ghost" />
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
      {opened && <Text type="supporting">Opened: {opened}</Text>}
    </div>
  )
}

/**
 * Starts with no length chosen and therefore no table. Pressing the button of the length on show
 * clears it again, and pressing the other swaps the rows, so at most one long table is mounted.
 * The scrolling region has a tabIndex so that the keyboard can reach and scroll it.
 */
function LongTable() {
  const [length, setLength] = useState<keyof typeof LONG>()
  return (
    <div {...stylex.props(styles.narrowColumn)}>
      <div {...stylex.props(styles.row)}>
        {(['a hundred', 'five thousand'] as const).map((name) => (
          <Button
            key={name}
            label={`Show ${name}`}
            aria-pressed={length === name}
            onClick={() => setLength(length === name ? undefined : name)}
          />
        ))}
      </div>
      {length && (
        <div role="region" aria-label="All rows" tabIndex={0} {...stylex.props(styles.window)}>
          <Table
            data={LONG[length]}
            columns={COLUMNS}
            density="compact"
            hasHover
            isStriped
            aria-label={length}
          />
        </div>
      )}
    </div>
  )
}

/**
 * The window style needs its fixed height: without it the box would grow with its rows, and
 * overflowY would have nothing to scroll.
 */
const styles = stylex.create({
  column: { display: 'grid', gap: spacing[8] },
  narrowColumn: { display: 'grid', gap: spacing[3] },
  row: { display: 'flex', flexWrap: 'wrap', gap: spacing[3] },
  check: { width: spacing[10] },
  narrow: { width: `calc(${spacing[12]} * 8)` },
  window: {
    height: `calc(${spacing[12]} * 9)`,
    overflowY: 'auto',
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.border,
    borderRadius: radius.container,
  },
})
