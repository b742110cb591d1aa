/*
 * Follows a pitch from its first written section to the novel made of it, with real SQL on an
 * in-memory database that is new for each test. Edits go in through `write`, which boils a result
 * down to one string. The command has to be begun and given a project before it can be completed;
 * completion consumes the brief, which then refuses edits. The last test shows what consumption
 * changes for the session limit.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createProject, deleteProject } from '../../../novel/index.ts'
import { type Connection, LocalDatabase } from '../../../runtime/index.ts'
import { enforceAiSessionLimit } from '../sessions/session-trees.ts'
import { createAiAssistantSession } from '../sessions/sessions.ts'
import { applyEdits, consumeIntoProject, getBrief, type PitchWrite, viewPitchBrief } from './briefs.ts'
import {
  beginAgentCommand,
  completeCreateNovelCommand,
  findMadeProjectId,
  setActiveCommandProject,
} from './commands.ts'

let database: LocalDatabase
let db: Connection
let projectId: string
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  database.read((connection) => (db = connection))
  createAiAssistantSession(db, { scopeType: 'global' }, 's')
  projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
})
afterEach(() => database.close())

const write = (...writes: PitchWrite[]) =>
  applyEdits(db, { sessionId: 's', actor: 'agent', writes }).results.map((result) =>
    result.status === 'applied' ? `${result.section} ${result.version}` : result.code,
  )
const premise = (content: string, baseVersion: number): PitchWrite => ({
  section: 'premise',
  content,
  baseVersion,
})
const world: PitchWrite = { section: 'world', content: 'A delta.', baseVersion: 0 }

test('each section of a pitch is written by itself, and only over what its writer has read', () => {
  expect(write(premise('x'.repeat(8001), 0))).toEqual(['content_too_long'])
  expect(getBrief(db, 's')).toBeNull()
  // Both premises are refused, not just the second, yet `world` in the same call goes through.
  expect(write(premise('One', 0), premise('Two', 0), world)).toEqual([
    'duplicate_section',
    'duplicate_section',
    'world 1',
  ])
  // 8000 characters still fit where 8001 did not, and version 1 shows that the refused duplicates
  // stored nothing.
  expect(write(premise('x'.repeat(8000), 0))).toEqual(['premise 1'])
  expect(write(premise('Late', 0))).toEqual(['version_conflict'])
  // A section with a number for content and a negative version counts as never written, so base 0
  // fits again and yields version 1.
  db.prepare(`UPDATE pitch_briefs SET sections_json = '{"world":{"content":3,"version":-2}}'`).run()
  expect(write(world)).toEqual(['world 1'])
})

test('the novel that is made of a pitch keeps it, and its conversation goes on with it', () => {
  write(premise('A ferry.', 0))
  expect(() => completeCreateNovelCommand(db, 's')).toThrow('no active command to complete')
  beginAgentCommand(db, 's', 'create-novel')
  expect(() => completeCreateNovelCommand(db, 's')).toThrow('no pending project')
  setActiveCommandProject(db, 's', projectId)
  // Beginning the same command again keeps the project already set.
  expect(beginAgentCommand(db, 's', 'create-novel')).toEqual({ name: 'create-novel', projectId })

  completeCreateNovelCommand(db, 's')
  // Base 1 is the current version, so the refusal comes from the consumption and not from a
  // conflict.
  expect(write(premise('Another', 1))).toEqual(['brief_consumed'])
  expect(consumeIntoProject(db, { sessionId: 's', projectId })).toMatchObject({ status: 'rejected' })
  expect(viewPitchBrief(db, 's')).toMatchObject({ consumed: true, consumedProjectTitle: 'Tides' })
  expect(findMadeProjectId(db, 's')).toBe(projectId)
  deleteProject(db, projectId)
  expect(findMadeProjectId(db, 's')).toBeNull()
  expect(viewPitchBrief(db, 's')).toMatchObject({
    consumed: true,
    consumedProjectId: null,
    consumedProjectTitle: null,
  })
})

test('no limit takes an idea from its author, and an archive outlives its conversation', () => {
  const sessions = () => db.prepare('SELECT id FROM ai_assistant_sessions ORDER BY id').pluck().all()
  const briefs = () => db.prepare('SELECT session_id, consumed_project_id FROM pitch_briefs').raw().all()
  write(premise(' ', 0))
  createAiAssistantSession(db, { scopeType: 'global' }, 't')
  // Makes 's' the older of the two, so that its unconsumed brief is what keeps it when the limit
  // is enforced.
  db.prepare("UPDATE ai_assistant_sessions SET updated_at = 0 WHERE id = 's'").run()
  write(premise('A ferry.', 1))
  enforceAiSessionLimit(db, 1, 1)
  expect(sessions()).toEqual(['s', 't'])
  consumeIntoProject(db, { sessionId: 's', projectId })
  enforceAiSessionLimit(db, 1, 1)
  expect(sessions()).toEqual(['t'])
  // The brief outlives its session: the link to the session becomes null, the one to the project
  // stays.
  expect(briefs()).toEqual([[null, projectId]])
})
