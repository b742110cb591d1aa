/*
 * Checks what an author's decisions do to the hints: muted phrases, model picks, banned words,
 * words to avoid, and the lint settings put together from them. Each test gets a new empty
 * database with one novel in it, held in variables that the helpers share. Time comes from a
 * counter instead of the clock, so the order of entries written with it is certain. The last test
 * pins names and ids that are stored, and fails when one of them changes.
 */
import { beforeEach, expect, test } from 'vitest'
import { createLintEngine } from '../../shared/lint/engine/index.ts'
import { AI_FLAVOR_RULES } from '../../shared/lint/engine/rules.ts'
import {
  BANNED_CATEGORIES,
  BANNED_LEVELS,
  bannedLexiconGroupKey,
  STYLE_GENERATION_SURFACES,
  type SuppressionInput,
  withBannedLexiconGroup,
} from '../../shared/lint/index.ts'
import { createProject, updateProjectMetadata } from '../novel/index.ts'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../runtime/index.ts'
import { patchAppPreferences } from '../shell/index.ts'
import {
  buildLintConfigSnapshot,
  getSuppressionSnapshot,
  listStyleProfileEntries,
  recordModelPreference,
  revokeStyleProfileEntry,
  upsertSuppression,
} from './index.ts'
import { addUserNegativeWord, listNegativeWords, removeUserNegativeWord } from './lint/writing-lexicon.ts'

let connection: Connection
let projectId: string
let now: number
/**
 * Each call gives a number one higher than the last, so two entries never share a creation time
 * and "newest first" has one answer. Creating the novel in beforeEach already uses it.
 */
const env: Env = { ...systemEnv, now: () => ++now }

beforeEach(() => {
  now = 1000
  connection = createEmptyAccountDatabase()
  projectId = createProject(connection, { title: '潮间带来信' }, env).id
})

/**
 * The changes are spread last and so win over the defaults. With the kind 'category_suppression'
 * the text passed as term is ignored.
 */
const term = (text: string, change: Partial<SuppressionInput> = {}) =>
  upsertSuppression(
    connection,
    { scope: 'global', kind: 'term_suppression', category: 'phrasing.cliche', term: text, ...change },
    env,
  )

/**
 * Counts the changes noted for sync, which shows whether a call wrote something or left the entry
 * as it was.
 */
const countOperations = () =>
  connection
    .prepare(`SELECT count(*) FROM sync_operations WHERE entity_table = 'style_profile_entries'`)
    .pluck()
    .get()

test('a phrase that is muted, given back and muted again is one entry', () => {
  const entry = term('若无其事', { label: '套话' })
  // The entry still holds, so the new label is ignored, the first entry comes back and nothing is
  // noted for sync.
  expect(term('若无其事', { label: 'Cliché' })).toEqual(entry)
  expect(countOperations()).toBe(1)
  revokeStyleProfileEntry(connection, entry.id, env)
  // Taking back a second time changes no row and notes nothing.
  revokeStyleProfileEntry(connection, entry.id, env)
  expect(listStyleProfileEntries(connection, { scope: 'global' })).toEqual([])
  expect(term('若无其事', { label: 'Cliché' })).toMatchObject({
    id: entry.id,
    createdAt: entry.createdAt,
    label: 'Cliché',
  })
  // One for the creation, one for the first taking back and one for the revival.
  expect(countOperations()).toBe(3)
})

test('what is muted holds in its novel, or everywhere', () => {
  // This and the next spelling fold to one term, so the novel's snapshot lists it once although
  // there are two entries. The bar becomes a full-width one in the key, where the plain bar parts
  // the fields.
  term(' A|b  c ')
  term('a|B c', { scope: 'project', projectId })
  term('夜', { scope: 'project', projectId, kind: 'category_suppression', category: 'phrasing.expository' })
  const terms = [{ category: 'phrasing.cliche', term: 'a｜b c' }]
  expect(getSuppressionSnapshot(connection, null)).toEqual({ categories: [], terms })
  expect(getSuppressionSnapshot(connection, projectId)).toEqual({
    categories: ['phrasing.expository'],
    terms,
  })
  // The newest comes first. The category entry has no term although one was passed, and the other
  // keeps the capital letter its author typed.
  expect(
    listStyleProfileEntries(connection, { scope: 'project', projectId }).map((entry) => entry.term),
  ).toEqual([null, 'a|B c'])
  // Listing for a novel without naming it finds nothing, while writing such an entry throws.
  expect(listStyleProfileEntries(connection, { scope: 'project' })).toEqual([])
  expect(() => term('夜', { scope: 'project' })).toThrow('requires a projectId')
})

test('the model that was picked last for a kind of text is remembered', () => {
  const pick = (modelId: string) =>
    recordModelPreference(connection, { scope: 'global', surface: 'rewrite', providerId: 'p', modelId }, env)
  // The id depends on the scope and the kind of text and not on the model, so the second pick
  // revives the revoked row with its new model.
  const { id } = pick('small')
  revokeStyleProfileEntry(connection, id, env)
  pick('large')
  expect(listStyleProfileEntries(connection, { scope: 'global' })).toMatchObject([
    { id, term: null, modelPreference: { modelId: 'large' } },
  ])
  // Model picks lie in the same table but must not show up among the muted hints.
  expect(getSuppressionSnapshot(connection, null)).toEqual({ categories: [], terms: [] })
})

test('a novel is checked by its own settings and those of its author', () => {
  const snapshot = () => buildLintConfigSnapshot(connection, { projectId })
  const rulesOf = () => createLintEngine(snapshot()).config.lexicons.map(({ id }) => id)
  const usual = snapshot()
  expect(rulesOf()).toEqual(['platform.high', 'author.phrasing.avoid'])

  // Two spellings that differ in case and spacing count as one word.
  patchAppPreferences(connection, { customBannedWords: ['Foo  bar', 'foo bar', '走'] })
  expect(snapshot().customBannedWords).toEqual(['foo bar', '走'])
  // Switching on one group of the general level is what brings the 'platform.general' lexicon into
  // the list below.
  const config = withBannedLexiconGroup(null, { category: 'crime', level: 'general' }, true)
  updateProjectMetadata(connection, { id: projectId, bannedLexiconConfig: config })
  expect(rulesOf()).toEqual([
    'platform.high',
    'platform.general',
    'author.phrasing.avoid',
    'author.compliance.banned',
  ])
  // The platform lexicons go with the language, while the author's own lists stay.
  updateProjectMetadata(connection, { id: projectId, language: 'en-US' })
  expect(rulesOf()).toEqual(['author.phrasing.avoid', 'author.compliance.banned'])

  // A novel keeps only what differs, so that it follows when the rule for all changes.
  expect(withBannedLexiconGroup(config, { category: 'crime', level: 'general' }, false)).toBeNull()
  patchAppPreferences(connection, { customBannedWords: [] })
  // With every setting back where it was, the hash is the same again: it tells of the settings,
  // not of how often they were changed.
  updateProjectMetadata(connection, { id: projectId, language: 'zh-CN', bannedLexiconConfig: null })
  expect(snapshot().configHash).toBe(usual.configHash)
  // An unknown novel gets the usual settings instead of an error.
  expect(buildLintConfigSnapshot(connection, { projectId: 'gone' })).toMatchObject({
    projectId: null,
    language: 'zh-CN',
    bannedLexicon: { mode: 'platform_default' },
  })
})

test('a damaged setting counts as far as it can be read', () => {
  // The stored text has no mode, and 'low' is no known level. What can be read is that
  // 'crime:high' is off, and since the general level is not on by default, nothing of the category
  // remains selected.
  const stored = '{"overrides":{"crime:high":false,"crime:low":false}}'
  connection.prepare('UPDATE projects SET banned_lexicon_config = ?').run(stored)
  const { bannedLexicon } = buildLintConfigSnapshot(connection, { projectId })
  expect(bannedLexicon.mode).toBe('platform_default')
  expect(bannedLexicon.selection.crime).toBeUndefined()
})

test('a word to avoid is listed once, whoever has listed it', () => {
  const add = (word: string) => addUserNegativeWord(connection, word, env)
  add('显然')
  add(' Very  much ')
  // The small spelling takes the place of the capitalised one added just before.
  add('very much')
  // Switches a built-in word off. Adding that word later switches it on again instead of putting
  // it among the user's words.
  connection.exec(`INSERT INTO negative_word_seed_overrides VALUES ('忽然', 1, 1)`)
  const isOn = () => listNegativeWords(connection).seeds.find(({ word }) => word === '忽然')?.enabled
  expect(isOn()).toBe(false)
  // What is written small is also found where a sentence begins with it, and not the other way round.
  expect(add('忽然').userWords).toEqual(['显然', 'very much'])
  expect(add('Very much').userWords).toEqual(['显然', 'very much'])
  expect(isOn()).toBe(true)
  expect(removeUserNegativeWord(connection, '显然').userWords).toEqual(['very much'])
})

test('what is stored and synced keeps its names', () => {
  patchAppPreferences(connection, { customBannedWords: ['走'] })
  const bannedLexiconConfig = withBannedLexiconGroup(null, { category: 'crime', level: 'general' }, true)
  updateProjectMetadata(connection, { id: projectId, bannedLexiconConfig })
  const rules = [
    ...AI_FLAVOR_RULES,
    ...createLintEngine(buildLintConfigSnapshot(connection, { projectId })).config.lexicons,
  ]
  // A lexicon has a category for each of its groups, other rules have one of their own; flatMap
  // takes both the list and the single value.
  const categories = rules.flatMap((rule) =>
    rule.kind === 'lexicon' ? rule.groups.map(({ category }) => category) : rule.category,
  )
  // A Set keeps the order in which values first appear, so this pins the order of the rules as
  // well as the names.
  expect([...new Set(categories)]).toEqual([
    'phrasing.cliche',
    'phrasing.expository',
    'phrasing.repetition',
    'phrasing.modifiers',
    'phrasing.ending',
    'compliance.high',
    'compliance.general',
    'phrasing.avoid',
    'compliance.banned',
  ])
  const keys = BANNED_CATEGORIES.flatMap((category) =>
    BANNED_LEVELS.map((level) => bannedLexiconGroupKey({ category, level })),
  )
  expect(keys.join(' ')).toBe(
    'sexual:high sexual:general violence:high violence:general crime:high crime:general gambling:high gambling:general superstition:high superstition:general',
  )
  expect(STYLE_GENERATION_SURFACES).toEqual(['rewrite', 'version'])
  const entries = [
    term('Foo'),
    term('夜', { kind: 'category_suppression' }),
    recordModelPreference(
      connection,
      { scope: 'global', surface: 'version', providerId: 'p', modelId: 'm' },
      env,
    ),
  ]
  // Each id is derived from the key beside it. If the form of a key changed, a repeated decision
  // would get another id and miss the row already stored. A muted category ends in a bare bar,
  // because it has no term.
  expect(entries.map(({ id, targetKey }) => [targetKey, id])).toMatchInlineSnapshot(`
    [
      [
        "global||term_suppression|phrasing.cliche|foo",
        "ab6cb8d6c4f896cefc3a2367f181e7fc",
      ],
      [
        "global||category_suppression|phrasing.cliche|",
        "3f6e5907639c696c790234ec87cbe0ff",
      ],
      [
        "global||model_preference|version",
        "9d12753257e43226fe7dd416064950a7",
      ],
    ]
  `)
})
