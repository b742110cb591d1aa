/*
 * Exercises the template store on an empty account database made anew for each test: creation by
 * intent, saves guarded by a hash, copies, paging and search. The helpers build templates from one
 * shared content, with a fresh intent unless a test passes its own. The clock counts calls instead
 * of real time, so changes get different times except where a test holds it still.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TemplateContent } from '../../../shared/templates/index.ts'
import { type Connection, createEmptyAccountDatabase, systemEnv } from '../../runtime/index.ts'
import { listTemplates } from './list-templates.ts'
import { copyTemplate, createTemplate, deleteTemplate, getTemplate, saveTemplate } from './templates.ts'

let db: Connection
/**
 * Not set back between tests, so a test should compare times with each other and not with fixed
 * numbers.
 */
let time = 0
/**
 * Every call of now gives the next number. A test can thus tell a write that took a new time from
 * one that did not happen.
 */
const env = { ...systemEnv, now: () => ++time }
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

/**
 * The quotation marks in the summary matter: in stored JSON they are escaped, so a search over the
 * raw text would miss '"cold" harbour'.
 */
const TIDES: TemplateContent = {
  title: 'A price for every answer',
  sections: [],
  structure: { summary: 'A "cold" harbour', useCases: [], rulesTemplate: { content: 'Short sentences.' } },
}
const intent = () => crypto.randomUUID()
const make = (content: Partial<TemplateContent> = {}, intentId = intent()) =>
  createTemplate(db, { ...TIDES, ...content, intentId }, undefined, env)

test('an intent makes one template, also once that is deleted', () => {
  const intentId = intent()
  const { id } = make({}, intentId)
  // The same content under the same intent gives back the first template. Another title changes
  // the creation hash and is refused.
  expect(make({}, intentId).id).toBe(id)
  expect(() => make({ title: 'Other' }, intentId)).toThrow('no longer available')
  deleteTemplate(db, id, env)
  expect(getTemplate(db, id)).toBeNull()
  // The content is the same as at first, yet the deleted row still holds the intent, so nothing
  // new is made.
  expect(() => make({}, intentId)).toThrow('no longer available')
})

test('a save replaces only what its author has seen', () => {
  const { id, contentHash: expectedContentHash, updatedAt } = make()
  const save = (content: Partial<TemplateContent>) =>
    saveTemplate(db, { ...TIDES, ...content, id, expectedContentHash }, env)
  // Saving what is already stored writes nothing, so updatedAt stays although the clock could have
  // moved on.
  expect(save({})).toMatchObject({ status: 'saved', template: { updatedAt } })
  const saved = save({ title: 'A price' })
  expect(saved).toMatchObject({ status: 'saved', template: { title: 'A price' } })
  // The helper still sends the first hash, which the save of 'A price' has replaced.
  expect(save({ title: 'Mine' })).toMatchObject({
    status: 'conflict',
    currentContentHash: getTemplate(db, id)!.contentHash,
  })
  deleteTemplate(db, id, env)
  expect(save({})).toEqual({ status: 'unavailable' })
})

test('a copy stays with the report that its source was made of', () => {
  const reportRevisionId = intent()
  const provenance = { reportRevisionId, bookTitle: 'Tides', bookAuthor: 'Mei', limitation: '' }
  const { id } = createTemplate(db, { ...TIDES, intentId: intent() }, { provenance }, env)
  const input = { id, intentId: intent(), title: 'My tides' }
  const copy = copyTemplate(db, input, env)
  expect(copy).toMatchObject({ title: 'My tides', provenance, derivedFrom: { kind: 'personal', id } })
  // The repeated request is recognised by its input and returns the first copy; a changed title
  // under the same intent is refused.
  expect(copyTemplate(db, input, env).id).toBe(copy.id)
  expect(() => copyTemplate(db, { ...input, title: 'Other' }, env)).toThrow('unavailable')
  const links = db.prepare('SELECT template_id FROM report_template_links WHERE report_revision_id = ?')
  // Both the source and the copy are linked to the report, because the copy carries the provenance
  // along.
  expect(new Set(links.pluck().all(reportRevisionId))).toEqual(new Set([id, copy.id]))
})

test('a page begins behind the last one, also where two were changed at once', () => {
  time = 7
  // All five templates get time 7, so only their ids order them. Pages of 3 and 2 must together
  // hold each id once.
  const still = { ...env, now: () => 7 }
  const ids = Array.from(
    { length: 5 },
    () => createTemplate(db, { ...TIDES, intentId: intent() }, {}, still).id,
  )
  const first = listTemplates(db, { limit: 3 })
  const second = listTemplates(db, { limit: 3, cursor: first.nextCursor! })
  expect(second.nextCursor).toBeNull()
  expect([...first.items, ...second.items].map(({ id }) => id).sort()).toEqual(ids.sort())
})

test.each([
  ['a title, whatever its capitals', 'PRICE FOR', 1],
  ['a phrase with quotation marks', '"cold" harbour', 1],
  ['the words of a rule', 'short sent', 1],
  ['the name of a field', 'useCases', 0],
])('a search looks for %s', (_what, query, found) => {
  make()
  expect(listTemplates(db, { query }).items).toHaveLength(found)
})
