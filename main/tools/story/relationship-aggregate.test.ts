/*
 * Checks how readRelationshipAggregate limits a history to the written part of a book, against an
 * in-memory database that is built anew before each test. Chapters One and Two get text while
 * Three stays empty, so a change placed in Three isn't visible until a test writes there. The
 * helpers read the shared variables when they are called, so they work only once the setup has
 * run.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ToolScope } from '../../assistant/index.ts'
import { createAiAssistantSession } from '../../assistant/record/index.ts'
import { createChapter, createProject } from '../../novel/index.ts'
import { type Connection, LocalDatabase } from '../../runtime/index.ts'
import { createAsset, recordRelationChange, updateAsset } from '../../story/index.ts'
import { readRelationshipAggregate } from './relationship-aggregate.ts'

let database: LocalDatabase
let db: Connection
/**
 * The cast hides that no language is set. The title code compares language with 'zh-CN' and
 * otherwise says "ended", which the first test expects.
 */
let scope: ToolScope
let projectId: string
let chapters: string[]
let anna: string
let bo: string
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  database.read((connection) => (db = connection))
  projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
  chapters = ['One', 'Two', 'Three'].map((title) => createChapter(db, { projectId, title }).id)
  for (const chapterId of chapters.slice(0, 2)) write(chapterId, 'Rain.')
  anna = createAsset(db, { projectId, type: 'character', name: 'Anna' }).id
  bo = createAsset(db, { projectId, type: 'character', name: 'Bo' }).id
  const { id: sessionId } = createAiAssistantSession(db, { scopeType: 'project', projectId })
  scope = { database, sessionId, scopeType: 'project', projectId } as ToolScope
})
afterEach(() => database.close())

const write = (chapterId: string, text: string) =>
  db
    .prepare('UPDATE chapters SET text_hash = ?, body_revision = body_revision + 1 WHERE id = ?')
    .run(text, chapterId)
const read = (relationRef: string) => readRelationshipAggregate(db, scope, projectId, relationRef)
const become = (relationType: string, chapter?: number, ends = { sourceAssetId: anna, targetAssetId: bo }) =>
  recordRelationChange(db, projectId, {
    action: 'set',
    relationType,
    ...ends,
    sourceChapterId: chapter === undefined ? null : chapters[chapter]!,
  })

// The clear sits in Three, so at first one of two living records is visible. Text in One and a new
// coreSetting for Bo aren't part of the digest; writing Three adds the clear to it and turns
// complete to true.
test('a relationship reads as far as the book is written, and writing on outdates nothing', () => {
  const { relationRef } = become('friends')
  recordRelationChange(db, projectId, { action: 'clear', relationRef, sourceChapterId: chapters[2]! })
  const before = read(relationRef)
  expect(before).toMatchObject({ title: 'Anna → Bo · friends', complete: false, protectedOwner: false })
  write(chapters[0]!, 'Rain, and wind.')
  updateAsset(db, { id: bo, coreSetting: 'He rows.' })
  expect(read(relationRef).revision).toBe(before.revision)
  write(chapters[2]!, 'They part.')
  expect(read(relationRef)).toMatchObject({ title: 'Anna → Bo · friends (ended)', complete: true })
  expect(read(relationRef).revision).not.toBe(before.revision)
})

// Index 2 is chapter Three, so no set is visible and the read throws. The link starts in One, and
// its source is an event.
test('what nobody has read yet is unavailable, and who took part in an event belongs to its chapter', () => {
  const { relationRef } = become('enemies', 2)
  expect(() => read(relationRef)).toThrow('Relationship is unavailable in this scope.')
  const fire = createAsset(db, { projectId, type: 'event', name: 'The fire' }).id
  const link = become('参与', 0, { sourceAssetId: fire, targetAssetId: bo })
  expect(read(link.relationRef)).toMatchObject({ protectedOwner: true })
})
