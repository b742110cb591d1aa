/*
 * Runs the functions for novels against a fresh database in each test, with a clock that the test
 * moves by hand. Checks look at two sides: what the functions return, and which operations they
 * leave in sync_operations for other computers. Where a state cannot be reached through these
 * functions, such as a value from another program version, the tests write it with SQL.
 */
import { beforeEach, expect, test } from 'vitest'
import type { UpdateProjectInput } from '../../../shared/novel/index.ts'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import { markProjectOpened } from '../open-state/index.ts'
import {
  createProject,
  deleteProject,
  getProject,
  getProjectInstructions,
  listDeletedProjects,
  listProjectPage,
  listProjects,
  requireProject,
  restoreProject,
  updateProjectMetadata,
  upsertProjectInstructions,
} from './index.ts'

let connection: Connection
let now: number
/**
 * Reads the variable at each call, so assigning to now moves the time for later writes.
 */
const env: Env = { ...systemEnv, now: () => now }

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  now = 1000
})

const create = (title: string) => createProject(connection, { title }, env)

/**
 * Gives each operation as a short text: 'update 1>2' went from version 1 to 2. A creation has no
 * base version, hence 'create >1'. The rowid keeps the order of writing.
 */
const operations = (table: string) =>
  connection
    .prepare(
      `SELECT operation_type || ' ' || coalesce(base_version, '') || '>' || next_version
       FROM sync_operations WHERE entity_table = ? ORDER BY rowid`,
    )
    .pluck()
    .all(table)

test('a new novel takes what it is given and fills in the rest', () => {
  // The title has spaces to trim, the genre is not among the known ones, and the instructions are
  // blank.
  const given = { title: ' Tides ', genre: 'Sea shanty', language: 'ja-JP', instructionsMarkdown: ' \n ' }
  const project = createProject(connection, given, env)
  expect(project).toMatchObject({
    title: 'Tides',
    description: '',
    genre: '自定义',
    language: 'ja-JP',
    status: 'writing',
    estimatedWordCount: 2_000_000,
    lastOpenedAt: null,
    stats: { chapterCount: 0, totalWordCount: 0, lastUpdatedAt: 1000 },
  })
  // Blank instructions at creation store nothing, unlike the later change to ' ' in the next test.
  expect(getProjectInstructions(connection, project.id)).toBeNull()
  expect(operations('projects')).toEqual(['create >1'])
  // Where words are counted, a novel has fewer of them.
  expect(createProject(connection, { title: 'Ebb', language: 'en-US' }, env).estimatedWordCount).toBe(100_000)
  expect(() => create('  ')).toThrow('Project title is required.')
})

test('metadata changes what it names, by its own rules', () => {
  const { id } = create('Tides')
  const lexicon = { mode: 'custom' as const, overrides: { 'crime:high': false } }
  const said = {
    title: 'Tides',
    description: 'Who took the letter?',
    genre: '悬疑惊悚',
    language: 'en-US',
    estimatedWordCount: 1235,
    submissionPlatform: 'qidian' as const,
    bannedLexiconConfig: lexicon,
  } satisfies Omit<Required<UpdateProjectInput>, 'id' | 'before' | 'instructionsMarkdown'>
  // Half a word rounds up, so 1234.5 is expected back as the 1235 in said.
  const change = { id, ...said, estimatedWordCount: 1234.5 }
  expect(updateProjectMetadata(connection, change, env)).toMatchObject(said)
  // A negative goal becomes 0, and null clears the platform. The lexicon is not named here, so it
  // keeps its value.
  expect(
    updateProjectMetadata(connection, { id, estimatedWordCount: -7, submissionPlatform: null }, env),
  ).toMatchObject({ estimatedWordCount: 0, submissionPlatform: null, bannedLexiconConfig: lexicon })
  expect(() => updateProjectMetadata(connection, { id, title: ' ' }, env)).toThrow(
    'Project title is required.',
  )
  // An unknown id fails even when no change is asked for.
  expect(() => updateProjectMetadata(connection, { id: 'x' }, env)).toThrow('NOT_FOUND')

  // Instructions have a version of their own, yet the novel tells of them.
  updateProjectMetadata(connection, { id, instructionsMarkdown: ' ' }, env)
  expect(getProjectInstructions(connection, id)?.content).toBe(' ')
  // The two metadata changes raise the novel from 1 to 3, and the two refused ones leave no trace.
  // The change of instructions then repeats 'update 2>3': the novel is announced again at the
  // version it has.
  expect(operations('projects')).toEqual(['create >1', 'update 1>2', 'update 2>3', 'update 2>3'])
  expect(operations('project_instructions')).toEqual(['create >1'])
})

// Each case names a column, the raw value put there, and the part of the record that must come
// out.
test.each([
  ['status', 'draft', { status: 'writing' }],
  ['genre', 'Noir', { genre: '自定义' }],
  ['language', 'xx', { language: 'zh-CN' }],
  ['submission_platform', 'elsewhere', { submissionPlatform: null }],
  ['banned_lexicon_config', '{"mode":"custom","overrides":[]}', { bannedLexiconConfig: null }],
  // What can still be read of a setting marks words, so a page shows it.
  [
    'banned_lexicon_config',
    '{"overrides":{"crime:high":false,"crime:low":false,"sexual:general":"yes"}}',
    { bannedLexiconConfig: { mode: 'platform_default', overrides: { 'crime:high': false } } },
  ],
  ['banned_lexicon_config', 'null', { bannedLexiconConfig: null }],
])('a stored %s of %s reads as a known value', (column, stored, expected) => {
  const { id } = create('Tides')
  // Needs no condition, as the database holds a single novel. Plain SQL gets past the checks of
  // the update function.
  connection.prepare(`UPDATE projects SET ${column} = ?`).run(stored)
  expect(getProject(connection, id)).toMatchObject(expected)
})

test('the bin keeps a novel out of sight until it is restored', () => {
  const { id } = create('Tides')
  deleteProject(connection, id, env)
  // Deleting twice must not fail; the same goes for restoring twice below.
  deleteProject(connection, id, env)
  expect(getProject(connection, id)).toBeNull()
  expect(listDeletedProjects(connection)).toMatchObject([{ id, title: 'Tides', deletedAt: 1000 }])
  // The row is still there, so the message speaks of restoring and not of a novel that does not
  // exist.
  expect(() => requireProject(connection, id)).toThrow('restored first')
  // Whoever is at work on it goes on, and it stays in the bin everywhere.
  const before = { description: '' }
  // The novel was created without a description, so '' is what the caller should have seen, and
  // the change passes even in the bin.
  updateProjectMetadata(connection, { id, description: 'Salt', instructionsMarkdown: 'Dry.', before }, env)

  restoreProject(connection, id, env)
  restoreProject(connection, id, env)
  expect(getProject(connection, id)).toMatchObject({ title: 'Tides', description: 'Salt' })
  expect(getProjectInstructions(connection, id)?.content).toBe('Dry.')
  // Six calls leave four operations. None is an 'update', though the description changed in the
  // bin, and the repeated restore adds nothing.
  expect(operations('projects')).toEqual(['create >1', 'delete 1>2', 'delete 2>3', 'restore 3>4'])
  // The restore went from 3 to 4, and the novel remembers the version it reached.
  expect(connection.prepare('SELECT last_restored_version FROM projects').pluck().get()).toBe(4)

  deleteProject(connection, id, env)
  // Set by hand: the row remains, but a novel marked this way can no more be restored than an id
  // that was never there.
  connection.prepare('UPDATE projects SET permanently_deleted = 1').run()
  expect(() => restoreProject(connection, id, env)).toThrow('NOT_FOUND')
  expect(() => restoreProject(connection, 'purged', env)).toThrow('NOT_FOUND')
})

test('assets go along with a deleted novel unless another one uses them', () => {
  const { id } = create('Tides')
  const { id: other } = create('Ebb')
  // Three ways to belong: 'own' by its project_id, 'linked' through an owned link alone, and
  // 'shared' by both, but with a link from the other novel as well. The mention is of the shared
  // asset, inside the novel to be deleted.
  connection.exec(`
    INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES
      ('own', '${id}', 'character', 'Anna', 0, 0),
      ('linked', NULL, 'item', 'Oar', 0, 0),
      ('shared', '${id}', 'location', 'Harbour', 0, 0);
    INSERT INTO project_assets (project_id, asset_id, link_type, created_at, updated_at) VALUES
      ('${id}', 'linked', 'owned', 0, 0),
      ('${id}', 'shared', 'owned', 0, 0),
      ('${other}', 'shared', 'linked', 0, 0);
    INSERT INTO chapters (id, project_id, title, created_at, updated_at) VALUES ('c', '${id}', 'One', 0, 0);
    INSERT INTO asset_mentions (id, project_id, asset_id, chapter_id, created_at) VALUES ('m', '${id}', 'shared', 'c', 0);
  `)
  deleteProject(connection, { id, deleteAssociatedAssets: true }, env)
  const live = connection.prepare('SELECT id FROM assets WHERE deleted_at IS NULL').pluck()
  expect(live.all()).toEqual(['shared'])
  const deletions = connection
    .prepare(`SELECT entity_id FROM sync_operations WHERE operation_type = 'delete'`)
    .pluck()
    .all()
  // The mention goes because it lies in the deleted novel, though its asset stays. The link to the
  // shared asset is not deleted, as links go with the assets they name. Links are identified by
  // novel and asset together. Sets are compared, so the order of deletion is left open.
  expect(new Set(deletions)).toEqual(new Set(['linked', 'own', `${id}:linked`, 'm', id]))
})

// The novels are made at 1001, 1002 and 1003, so that their age alone would put the third one
// first.
test('the shelf begins with the novel opened last', () => {
  const [first, second, third] = ['First', 'Second', 'Third'].map((title) => {
    now += 1
    return create(title)
  })
  now += 1
  // Both are opened at the same reading of the clock, 1004. The second, made and opened later,
  // must still come ahead, and the third, never opened, comes last.
  markProjectOpened(connection, first!.id, env)
  markProjectOpened(connection, second!.id, env)
  markProjectOpened(connection, second!.id, env)
  expect(listProjects(connection).map(({ id }) => id)).toEqual([second!.id, first!.id, third!.id])
})

test('a page of novels ends where the last one ends', () => {
  for (const title of ['Ebb', 'Tides', 'High tide']) {
    now += 1
    create(title)
  }
  const page = (query: string | undefined, limit: number, offset: number) => {
    const { items, nextOffset } = listProjectPage(connection, { query, limit, offset })
    return [items.map(({ title }) => title), nextOffset]
  }
  // A limit of 0 is raised to 1 and an offset of -3 to 0, which gives the newest novel and 1 as
  // the next offset.
  expect(page(undefined, 0, -3)).toEqual([['High tide'], 1])
  // From offset 1 two novels are left, which just fill the page. The next offset is null, so a
  // full page does not by itself promise another.
  expect(page(undefined, 2, 1)).toEqual([['Tides', 'Ebb'], null])
  // The search ignores case and finds the word anywhere in the title.
  expect(page('TIDE', 100, 0)).toEqual([['High tide', 'Tides'], null])
})

test('rules and overview that were changed meanwhile are not written over unseen', () => {
  const { id } = createProject(connection, { title: 'Tides', description: 'A lamp.' })
  // The second argument is what the caller believes to be stored, not what is to be written.
  const rules = (content: string, known: string) =>
    upsertProjectInstructions(connection, { projectId: id, content, before: { content: known } })
  const overview = (description: string, known: string) =>
    updateProjectMetadata(connection, { id, description, before: { description: known } })
  rules('No dreams.', '')
  // Another text was saved since '' was seen, so this write is refused and 'No dreams.' stays.
  expect(() => rules('Third person.', '')).toThrow('ALREADY_EXISTS')
  // A line break at the end does not count as a difference, so 'No dreams.\n' still matches the
  // stored text.
  expect(rules('Third person.', 'No dreams.\n').content).toBe('Third person.')
  // The overview keeps the same rule: 'A lamp.' is stored, so '' is out of date.
  expect(() => overview('A storm.', '')).toThrow('ALREADY_EXISTS')
  expect(overview('A storm.', 'A lamp.').description).toBe('A storm.')
})
