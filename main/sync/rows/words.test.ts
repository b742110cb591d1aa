/*
 * Compares lists of columns with the schema of an empty account database, then tries how
 * `joinRows` merges two changed versions of a chapter. The first two tests gather each
 * `table.column` that no list accounts for and expect an empty array, so a failure names the
 * columns still to be decided. The last test hands over the common ancestor only as a digest from
 * `wordsDigest`, and checks both the merged row and the contested columns.
 */
import { expect, test } from 'vitest'
import { AUTHOR_WORDS, NO_AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import { createEmptyAccountDatabase } from '../../runtime/index.ts'
import { type EntityPayload, METADATA_ENTITY_REGISTRY } from '../outbox/index.ts'
import { joinRows, wordsDigest } from './words.ts'

test('of every synced column with text it is said whether an author writes in it', () => {
  const database = createEmptyAccountDatabase()
  // The underscore in the pattern is escaped because LIKE takes a bare one for any character: a
  // column called `grid` would then drop out along with `volume_id`.
  const texts = database
    .prepare(
      "SELECT name FROM pragma_table_info(?) WHERE type = 'TEXT' AND name <> 'id' AND name NOT LIKE '%\\_id' ESCAPE '\\'",
    )
    .pluck()
  const forgotten = Object.values(METADATA_ENTITY_REGISTRY).flatMap(({ table, columns }) => {
    const words: readonly string[] = AUTHOR_WORDS[table as keyof typeof AUTHOR_WORDS]
    return (texts.all(table) as string[])
      .filter((column) => columns.includes(column) && column !== 'content_hash' && !words.includes(column))
      .filter(
        (column) => !NO_AUTHOR_WORDS.includes(column) && !NO_AUTHOR_WORDS.includes(`${table}.${column}`),
      )
      .map((column) => `${table}.${column}`)
  })
  expect(forgotten).toEqual([])
})

/** What only this computer knows, or works out from the rest. */
const STAY_HERE = `
  last_synced_at projects.permanently_deleted projects.last_restored_version
  chapters.content chapters.plain_text chapters.word_count chapters.body_revision chapters.yjs_state
  chapters.yjs_purged_at chapters.text_hash project_skill_bindings.resolved_skill_id
  plotlines.status plotlines.current_state plotlines.last_advanced_chapter_id plotlines.last_advanced_order
  plotlines.start_chapter_id plotlines.expected_resolution_chapter_id plotlines.managed_kind`.split(/\s+/)

test('every other column of a synced table travels', () => {
  const columnsOf = createEmptyAccountDatabase().prepare('SELECT name FROM pragma_table_info(?)').pluck()
  // A bare name in STAY_HERE excuses that column in all tables, one with a prefix only in its own:
  // `last_synced_at` goes at the first filter, `chapters.word_count` at the second, once the table
  // stands before it.
  const forgotten = Object.values(METADATA_ENTITY_REGISTRY).flatMap(({ table, columns }) =>
    (columnsOf.all(table) as string[])
      .filter((column) => !columns.includes(column) && !STAY_HERE.includes(column))
      .map((column) => `${table}.${column}`)
      .filter((column) => !STAY_HERE.includes(column)),
  )
  expect(forgotten).toEqual([])
})

const before = {
  title: 'One',
  outline_summary: 'Ebb.',
  author_note: null,
  volume_id: 'first',
  order_index: 1,
}
type Changes = Partial<Record<keyof typeof before, unknown>>

// After the name come my changes, theirs, the expected ones and the contested columns. In the
// third case both have changed `outline_summary`, but mine is empty, so theirs is taken without
// contest. In the last both titles have text, so mine stays and `title` is contested.
test.each<[string, Changes, Changes, Changes, string[]]>([
  [
    'each text from whoever wrote it',
    { title: 'Lamp' },
    { outline_summary: 'Flood.' },
    { title: 'Lamp', outline_summary: 'Flood.' },
    [],
  ],
  [
    'a text that one of them has deleted',
    { outline_summary: '' },
    { title: 'Lamp' },
    { title: 'Lamp', outline_summary: '' },
    [],
  ],
  [
    'what one has rewritten and the other deleted',
    { outline_summary: '' },
    { outline_summary: 'Flood.' },
    { outline_summary: 'Flood.' },
    [],
  ],
  [
    'a move beside a new name',
    { volume_id: 'second', order_index: 9 },
    { title: 'Lamp', order_index: 2 },
    { title: 'Lamp', volume_id: 'second', order_index: 9 },
    [],
  ],
  [
    'the move of whoever also wrote',
    { title: 'Lamp' },
    { volume_id: 'second', outline_summary: 'Flood.' },
    { title: 'Lamp', volume_id: 'second', outline_summary: 'Flood.' },
    [],
  ],
  [
    'one text that both have written',
    { title: 'Lamp', author_note: 'Why?' },
    { title: 'Tide' },
    { title: 'Lamp', author_note: 'Why?' },
    ['title'],
  ],
])('a row that two computers have changed has %s', (_name, mine, theirs, expected, contested) => {
  // With equal versions neither side is later, so where both or neither have changed a choice, the
  // choices come from mine.
  const versions = {
    mine: { ...before, ...mine, version: 2 },
    theirs: { ...before, ...theirs, version: 2 },
    before: wordsDigest('chapters', before),
  }
  const joined = joinRows('chapters', versions)
  expect(joined.row as EntityPayload).toEqual({ ...before, ...expected, version: 2 })
  expect(joined.contested).toEqual(contested)
})
