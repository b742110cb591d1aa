/*
 * Checks what a chapter leaves behind when it is deleted: a copy of its text in
 * chapter_recovery_packages, and the story facts that came from it. A new database before each
 * test holds two chapters without text, so a test adds only the body or facts it needs, captures,
 * and reads the stored row back. The graph test goes one step further and retracts the facts after
 * the capture, then captures the graph again to see what is left.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import { recordEntityUpdate } from '../../sync/outbox/index.ts'
import {
  appendJournal,
  createLexicalContentFromPlainText,
  projectYjsState,
  seedYjsStateFromContent,
  sha256,
} from '../documents/index.ts'
import { Replica } from '../documents/novel-on-disk.ts'
import {
  captureChapterRecovery,
  captureRecoveryGraph,
  type ChapterRecoveryPackage,
  retractChapterOwnedGraph,
} from './index.ts'

let connection: Connection
/**
 * The clock stands still, so that an expiry can be compared with an exact number.
 */
const env: Env = { ...systemEnv, now: () => 1000 }

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  connection.exec(`
    INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0);
    INSERT INTO chapters (id, project_id, title, created_at, updated_at) VALUES
      ('c', 'p', 'The storm', 0, 0), ('d', 'p', 'Before', 0, 0);
  `)
})

const bodyOf = (text: string) => seedYjsStateFromContent(createLexicalContentFromPlainText(text))

/**
 * Takes whichever row comes first, so it suits tests that leave a single copy; with none it throws
 * at package_json.
 */
function readPackage() {
  const row = connection
    .prepare('SELECT package_json, yjs_state, expires_at, reason, title FROM chapter_recovery_packages')
    .get() as { package_json: string; yjs_state: Buffer; expires_at: number; reason: string; title: string }
  return { ...row, kept: JSON.parse(row.package_json) as ChapterRecoveryPackage }
}

// Each case fills one column only, so the text can come from nowhere else. In the last one a
// single line break becomes a paragraph break, because the projected text has a blank line between
// paragraphs.
test.each([
  ['its state', 'yjs_state', bodyOf('Rain.'), 'Rain.'],
  ['editor content', 'content', createLexicalContentFromPlainText('Rain.'), 'Rain.'],
  ['plain text', 'plain_text', 'Rain.\nWind.', 'Rain.\n\nWind.'],
])('a chapter is copied from %s', (_name, column, stored, plainText) => {
  connection.prepare(`UPDATE chapters SET ${column} = ? WHERE id = 'c'`).run(stored)
  captureChapterRecovery(connection, 'c', 'remote-delete', env)
  const { kept, yjs_state: state, ...row } = readPackage()
  expect(kept.chapter).toMatchObject({ id: 'c', title: 'The storm', plain_text: plainText, version: 1 })
  // The document has a column of its own and is not repeated in the JSON.
  expect(kept.chapter).not.toHaveProperty('yjs_state')
  expect(projectYjsState(state).plainText).toBe(plainText)
  // The expiry counts from the time of capture: 1000 + 2_592_000_000 = 2_592_001_000.
  expect(row).toMatchObject({ reason: 'remote-delete', title: 'The storm', expires_at: 1000 + 2_592_000_000 })
})

test('a chapter that is deleted elsewhere before its text has come leaves no empty copy', () => {
  captureChapterRecovery(connection, 'c', 'remote-delete', env)
  expect(connection.prepare('SELECT 1 FROM chapter_recovery_packages').all()).toEqual([])
})

test('words since the last checkpoint are in the copy, and the first copy stays', () => {
  const stored = bodyOf('Wind.')
  // Written on top of the stored state, so that the journal entry continues the checkpoint:
  // "Wind." and then "Rain." give two paragraphs.
  const update = new Replica(stored).write('Rain.')
  connection
    .prepare("UPDATE chapters SET yjs_state = ?, content = '{}', plain_text = 'Wind.' WHERE id = 'c'")
    .run(stored)
  appendJournal(
    connection,
    {
      id: 'u',
      chapterId: 'c',
      updateBytes: update,
      updateHash: sha256(update),
      origin: 'local',
      syncedAt: null,
      createdAt: 0,
    },
    env,
  )
  captureChapterRecovery(connection, 'c', 'local-delete', env)
  // Without the journal a second capture could only find "Wind.", so a copy that was overwritten
  // would show in its text as well as in its reason.
  connection.exec('DELETE FROM chapter_yjs_journal')
  captureChapterRecovery(connection, 'c', 'remote-delete', env)
  connection.exec("UPDATE chapters SET deleted_at = 1 WHERE id = 'd'")
  captureChapterRecovery(connection, 'd', 'local-delete', env)
  expect(readPackage()).toMatchObject({ reason: 'local-delete' })
  expect(readPackage().kept.chapter.plain_text).toBe('Wind.\n\nRain.')
  expect(connection.prepare('SELECT count(*) FROM chapter_recovery_packages').pluck().get()).toBe(1)
})

// The isle still has event details from this chapter but is a location now, so it must stay out of
// the copy.
test('a chapter takes along what it brought into the story, and nothing else', () => {
  connection.exec(`
    INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES
      ('anna', 'p', 'character', 'Anna', 0, 0), ('wreck', 'p', 'event', 'The wreck', 0, 0),
      ('isle', 'p', 'location', 'Once an event', 0, 0);
    INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES
      ('wreck', 'c', 0, 0), ('isle', 'c', 0, 0);
    INSERT INTO asset_state_deltas (
      id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
    ) VALUES
      ('hurt', 'p', 'anna', 'health', 'set', 'hurt', 'c', 0, 0),
      ('well', 'p', 'anna', 'health', 'set', 'well', 'd', 0, 0);
    INSERT INTO plotlines (id, project_id, name, created_at, updated_at) VALUES ('sea', 'p', 'The sea', 0, 0);
    INSERT INTO plotline_effects (id, project_id, plotline_id, source_chapter_id, meaning, created_at, updated_at)
      VALUES ('e1', 'p', 'sea', 'd', '', 0, 0), ('e2', 'p', 'sea', 'c', '', 0, 0);
    INSERT INTO plotline_promises (
      id, project_id, plotline_id, opened_effect_id, paid_off_effect_id, description, created_at, updated_at
    ) VALUES ('kept', 'p', 'sea', 'e1', 'e2', '', 0, 0), ('made', 'p', 'sea', 'e2', NULL, '', 0, 0);
  `)
  recordEntityUpdate(connection, 'asset_state_deltas', 'hurt', env)
  recordEntityUpdate(connection, 'asset_state_deltas', 'well', env)

  captureChapterRecovery(connection, 'c', 'local-delete', env)
  const { graph, externalPayoffs } = readPackage().kept
  // Event details have no id and go by their asset, which is why wreck appears twice.
  const ids = Object.values(graph).map((rows) => rows.map((row) => row.id ?? row.asset_id))
  expect(ids).toEqual([['wreck'], ['wreck'], [], ['hurt'], [], [], ['e2'], ['made']])
  // The promise "kept" was opened by e1 of the other chapter and paid off by e2 of this one, so it
  // is listed apart; "made" was opened by e2 and belongs to the graph.
  expect(externalPayoffs.map(({ id }) => id)).toEqual(['kept'])

  // Comes after the capture, which needs the rows that this takes away.
  retractChapterOwnedGraph(connection, 'c', env)
  expect(Object.values(captureRecoveryGraph(connection, 'c')).flat()).toEqual([])
  // These are well, e1 and kept: losing its payoff does not remove a promise that another chapter
  // opened.
  expect(Object.values(captureRecoveryGraph(connection, 'd')).flat()).toHaveLength(3)
  // The waiting operation for hurt goes with its row, and the retraction queues none of its own.
  expect(connection.prepare('SELECT entity_id FROM sync_operations').pluck().all()).toEqual(['well'])
})
