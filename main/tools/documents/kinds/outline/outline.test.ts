/*
 * Checks how volume and chapter outlines are found, read and deleted, against a fresh in-memory
 * database for each test. The starting state is one novel, Tides, with the volume Ebb that holds
 * The Fire, and a second chapter, Ash, outside it. Deletion takes two steps: a preview computes
 * the impact or throws, and the delete takes that same preview back and refuses once the impact
 * has changed. Tests alter rows between the two steps, partly by plain SQL, to see which changes
 * count.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DocumentError, documentFailure } from '../../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../../assistant/index.ts'
import { createAiAssistantSession } from '../../../../assistant/record/index.ts'
import { createChapter, createOutlineNode, createProject, updateChapter } from '../../../../novel/index.ts'
import { type Connection, LocalDatabase } from '../../../../runtime/index.ts'
import { createAsset, createOrderConstraint, recordRelationChange } from '../../../../story/index.ts'
import type { DocumentLocator } from '../../locators.ts'
import { deleteOutlineWithReview, previewOutlineDeletion } from './delete-outline.ts'
import { chapterOutlines, outlinePath, volumeOutlines } from './outline-documents.ts'

let database: LocalDatabase
let scope: ToolScope
let projectId: string
let volumeId: string
let chapterId: string
let later: string

beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  await database.writeTransaction((db) => {
    projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
    volumeId = createOutlineNode(db, {
      projectId,
      nodeType: 'volume',
      title: 'Ebb',
      summary: 'All leave.',
    }).id
    chapterId = createChapter(db, { projectId, title: 'The Fire', volumeId }).id
    later = createChapter(db, { projectId, title: 'Ash' }).id
    // Ash must not count as part of Ebb: later tests expect one chapter in the volume, and Ash to
    // remain when Ebb is deleted.
    db.prepare('UPDATE chapters SET volume_id = ? WHERE id = ?').run('', later)
    const session = createAiAssistantSession(db, { scopeType: 'project', projectId })
    scope = {
      database,
      sessionId: session.id,
      scopeType: 'project',
      projectId,
      role: 'author',
      language: 'en-US',
      interfaceLanguage: 'en-US',
      windowTokens: null,
      runId: null,
    }
  })
})
afterEach(() => database.close())

/**
 * Functions, since the ids exist only once `beforeEach` has run.
 */
const volume = () => outlinePath(projectId, 'volume-outline', volumeId)
const chapter = () => outlinePath(projectId, 'chapter-outline', chapterId)
/**
 * Runs synchronously, so a refused preview throws right here, and tests wrap the call in an arrow
 * function for `toThrow`.
 */
const preview = (path: string, cascade: boolean) =>
  database.read((db) => previewOutlineDeletion(db, scope, path, cascade))
const change = <Result>(task: (db: Connection) => Result) => database.writeTransaction(task)
/**
 * Yields undefined when the deletion goes through, so a `toContain` on the result also fails if
 * nothing was refused.
 */
const refusalOf = (reviewed: ReturnType<typeof preview>) =>
  change((db) => deleteOutlineWithReview(db, scope, reviewed)).then(
    () => undefined,
    (error: unknown) => documentFailure(error)?.message,
  )
const left = () =>
  database.read((db) =>
    db.prepare('SELECT title FROM chapters WHERE deleted_at IS NULL ORDER BY order_index').pluck().all(),
  )

test('outlines are found as chapters are, also by their volume and novel, and read as they are', async () => {
  const found = (filter: DocumentLocator['filter'], kind?: string) =>
    database
      .read((db) =>
        [volumeOutlines, chapterOutlines].flatMap((family) => family.find(db, scope, { kind, filter })),
      )
      .map(({ locator }) => locator.name)
  expect(found({}, 'chapter-outline')).toEqual(['The Fire', 'Ash'])
  // Ash is missing as it lies outside Ebb, and the novel's name matches despite the leading space
  // and the small letter. Volumes come first because their family is asked first.
  expect(found({ volume: 'Ebb', project: ' tides' })).toEqual(['Ebb', 'The Fire'])
  expect(found({ project: 'Hills' })).toEqual([])
  const { text } = await volumeOutlines.read(scope, volume())
  expect(text).toBe('title: Ebb\nsummary: All leave.\nestimatedWordCount: 0\n')
})

test('a volume goes with its chapters only as it was reviewed', async () => {
  // The flag has to fit the target: a volume demands the cascade, a chapter rejects it.
  expect(() => preview(volume(), false)).toThrow('explicitly request cascade')
  expect(() => preview(chapter(), true)).toThrow('does not use cascade')
  const reviewed = preview(volume(), true)
  expect(reviewed.impact).toMatchObject({ target: { title: 'Ebb' }, chapterCount: 1 })
  // Title and chapter count stay the same, yet a changed note is enough to make the earlier review
  // stale.
  await change((db) => db.prepare('UPDATE chapters SET author_note = ? WHERE id = ?').run('Wait!', chapterId))
  expect(await refusalOf(reviewed)).toContain('impact changed')
  expect(left()).toEqual(['The Fire', 'Ash'])

  // In a long chapter only the journal knows of what was written just now.
  await change((db) => db.prepare('UPDATE chapters SET word_count = 30000 WHERE id = ?').run(chapterId))
  // Previewed after the word count was raised, so the journal row below is the only change that
  // can make this review stale.
  const long = preview(volume(), true)
  await change((db) =>
    db
      .prepare(
        `INSERT INTO chapter_yjs_journal (id, chapter_id, local_seq, update_blob, update_hash, origin, created_at)
         VALUES ('j', ?, 1, x'0000', 'h', 'local', 0)`,
      )
      .run(chapterId),
  )
  expect(await refusalOf(long)).toContain('impact changed')

  // Only a review taken after both changes, with nothing altered since, goes through.
  const again = preview(volume(), true)
  const deleted = await change((db) => deleteOutlineWithReview(db, scope, again))
  expect(deleted).toEqual([{ chapterId, projectId }])
  expect(left()).toEqual(['Ash'])
  expect(() => preview(volume(), true)).toThrow('Volume is unavailable')
  const packages = 'SELECT count(*) FROM volume_recovery_packages'
  // One package in all: the two refused attempts left none behind.
  expect(database.read((db) => db.prepare(packages).pluck().get())).toBe(1)
})

test('what two events that both go with their chapter are to each other holds up nothing', async () => {
  await change((db) => {
    const [first, then] = ['The ferry burns', 'Anna leaves'].map((name) => {
      const { id } = createAsset(db, { projectId, type: 'event', name })
      db.prepare('UPDATE asset_event_details SET source_chapter_id = ? WHERE asset_id = ?').run(chapterId, id)
      return id
    })
    // The constraint and the relation join two events that both have The Fire as their source
    // chapter, so neither link reaches outside of what is deleted.
    createOrderConstraint(db, { projectId, beforeEventAssetId: first!, afterEventAssetId: then! })
    const ends = { sourceAssetId: first!, targetAssetId: then! }
    recordRelationChange(db, projectId, { action: 'set', ...ends, relationType: 'drives away' })
  })
  expect(preview(chapter(), false).impact.chapters[0]?.ownedRecords).toMatchObject({ assets: 2 })
})

test('what others still cite is not deleted, and the refusal says who cites it', async () => {
  const cite = await change((db) => {
    const event = createAsset(db, { projectId, type: 'event', name: 'The ferry burns' })
    const anna = createAsset(db, { projectId, type: 'character', name: 'Anna' })
    db.prepare('UPDATE asset_event_details SET source_chapter_id = ? WHERE asset_id = ?').run(
      chapterId,
      event.id,
    )
    // The closure keeps the connection of this transaction; later calls are wrapped in `change` so
    // that the insert runs in a write transaction.
    return (source: string) =>
      db
        .prepare(
          `INSERT INTO event_awareness_changes (id, project_id, character_asset_id, event_asset_id, awareness,
             source_chapter_id, created_at, updated_at) VALUES (?, ?, ?, ?, 'aware', ?, 0, 0)`,
        )
        .run(crypto.randomUUID(), projectId, anna.id, event.id, source)
  })
  await change(() => cite(chapterId))
  // A citation from the chapter being deleted is no obstacle. Only the event counts as owned; Anna
  // was given no source chapter.
  expect(preview(chapter(), false).impact.chapters[0]?.ownedRecords).toMatchObject({ assets: 1 })
  // Two citations from the same chapter must end up as one issue below.
  await change(() => [cite(later), cite(later)])
  let refusal: unknown
  try {
    preview(chapter(), false)
  } catch (error) {
    refusal = error
  }
  expect(refusal).toBeInstanceOf(DocumentError)
  expect((refusal as DocumentError).issues).toEqual([
    {
      code: 'external_reference',
      field: 'event_awareness_changes',
      message: '"The ferry burns" is still part of chapter 2, "Ash".',
    },
  ])
})

test('no volume is deleted with more chapters than can be kept', async () => {
  await change((db) => {
    // With The Fire already in the volume this makes 101 chapters, one more than the limit.
    for (let number = 0; number < 100; number++)
      createChapter(db, { projectId, title: `${number}`, volumeId })
    updateChapter(db, { id: chapterId, title: 'Fire' })
  })
  expect(() => preview(volume(), true)).toThrow('at most 100 chapters')
})
