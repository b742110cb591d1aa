/*
 * Checks paging of folders, searches and texts against a small family of notes held in memory, and
 * then the rules for what a manage request must contain. The notes are registered once but looked
 * up at each call, so a test can change a text between two pages and see whether the cursor still
 * holds. Refusals are compared by their code.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { DocumentKind } from '../../../../shared/assistant/index.ts'
import { digestOf, documentFailure } from '../../../assistant/calls/index.ts'
import { type ToolScope, toolScopeOf } from '../../../assistant/index.ts'
import { createProject } from '../../../novel/index.ts'
import { ScriptedConversation } from '../../scripted-conversation.ts'
import { registerDocuments } from '../families.ts'
import { sameInAll } from '../formats.ts'
import { listAgentDocuments, type ListingRequest } from './listing.ts'
import { manageDocumentInput } from './manage-document.ts'
import { readAgentDocument, searchAgentDocuments } from './search.ts'

/**
 * Replaced before each test. The functions registered below read the variable when called, so they
 * see the new object.
 */
let notes: Record<string, string>
registerDocuments(async () => [
  {
    kind: 'note' as DocumentKind,
    format: { type: 'markdown', texts: sameInAll({ hint: 'Short.', example: '' }), maxChars: 1000 },
    find: () =>
      Object.keys(notes).map((name) => ({
        path: `app://notes/${name}/text.md`,
        locator: { kind: 'note', name },
      })),
    read: (_scope, path) => {
      const text = notes[path.split('/')[3]!]!
      return { text, revision: digestOf(text) }
    },
  },
])

let talk: ScriptedConversation
let scope: ToolScope
let projectId: string
beforeEach(async () => {
  notes = { a: 'aaaa', b: 'a'.repeat(19) }
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => createProject(db, { title: 'Tides' }).id)
    return { scopeType: 'project', projectId }
  })
  // One turn has to be played and settled first, because the tool scope is taken from its run.
  await talk.send('Hello.', { text: ['Hello.'] })
  await talk.settled()
  scope = toolScopeOf(talk.database, talk.run.runId)
})
afterEach(() => talk.end())

const list = (request: ListingRequest = {}) =>
  talk.database.read((connection) => listAgentDocuments(connection, scope, request))
/**
 * Awaiting the task catches an immediate throw and a rejected promise alike. The result is
 * undefined when nothing was refused.
 */
const refusal = async (task: () => unknown) => {
  try {
    await task()
    return undefined
  } catch (error) {
    return documentFailure(error)?.code
  }
}

test('folders are gone through from the novel down, and their pages end when something in them changes', async () => {
  expect(list().items.map(({ path }) => path)).toContain(`app://projects/${projectId}/rules.md`)
  // With a limit of 1 the notes a and b make two pages, and the second has no further cursor.
  const first = list({ directory: 'app://notes/', limit: 1 })
  expect(first.items).toEqual([{ path: 'app://notes/a/', title: 'a', directory: true }])
  const cursor = first.nextCursor!
  expect(list({ directory: 'app://notes/', limit: 1, cursor })).toMatchObject({
    items: [{ title: 'b' }],
    nextCursor: null,
  })
  expect(list({ directory: 'app://notes/a/' })).toMatchObject({
    items: [{ kind: 'note', formatKey: 'note:markdown' }],
    formats: { 'note:markdown': { hint: 'Short.' } },
  })
  // Even an empty note changes what the folder holds, so the cursor cut from the old listing is
  // refused.
  notes.c = ''
  expect(await refusal(() => list({ directory: 'app://notes/', limit: 1, cursor }))).toBe('STALE_CURSOR')
  expect(await refusal(() => list({ directory: 'app://nowhere/' }))).toBe('DOCUMENT_NOT_FOUND')
  expect(list({ directory: 'app://drafts/' }).items).toEqual([])
  // The scope object stays as it was and only the session's row changes, so the refusal shows that
  // the row is what counts.
  await talk.database.writeTransaction((db) =>
    db.exec("UPDATE ai_assistant_sessions SET scope_type = 'global', project_id = NULL"),
  )
  expect(await refusal(() => list())).toBe('SCOPE_DENIED')
})

test('a search counts what stands behind one another, page by page, as long as the texts stay the same', async () => {
  const search = (name: string, cursor?: string) =>
    searchAgentDocuments(scope, { directory: `app://notes/${name}/`, contentQuery: 'aa', cursor })
  // 'aa' fits 'aaaa' at 0, 1 and 2, but the search goes on behind each match, which leaves 0 and
  // 2.
  expect((await search('a')).items.map(({ offset }) => offset)).toEqual([0, 2])
  // 22 letters hold 11 matches, from 0 to 20: ten on the first page and the one at 20 on the
  // second.
  notes.b = 'a'.repeat(22)
  const { items, nextCursor } = await search('b')
  expect(items).toHaveLength(10)
  expect(await search('b', nextCursor!)).toMatchObject({ items: [{ offset: 20 }], nextCursor: null })
  // A 23rd letter adds no match and moves none, yet the cursor is stale: it is bound to the text
  // and not to the results.
  notes.b += 'a'
  expect(await refusal(() => search('b', nextCursor!))).toBe('STALE_CURSOR')
  const everywhere = { directory: 'app://notes/', contentQuery: 'a' }
  expect(await refusal(() => searchAgentDocuments(scope, everywhere))).toBe('DIRECTORY_REQUIRED')
})

test('a text is read on by the cursor of its page, by the same run and while nobody changes it', async () => {
  // Pages of 8000 characters begin at 0, 8000 and 16,000.
  notes.a = 'x'.repeat(20_000)
  const { nextCursor: cursor, ...page } = await readAgentDocument(scope, { path: 'app://notes/a/text.md' })
  expect(page).toMatchObject({ totalChars: 20_000, nextOffset: 8000 })
  expect(await readAgentDocument(scope, { cursor: cursor! })).toMatchObject({
    offset: 8000,
    nextOffset: 16_000,
  })
  // The cursor carries its own limit, so another one beside it is refused. A different run fails
  // on the id stored in the cursor.
  expect(await refusal(() => readAgentDocument(scope, { cursor: cursor!, limit: 9 }))).toBe('INVALID_CURSOR')
  expect(await refusal(() => readAgentDocument({ ...scope, runId: 'x' }, { cursor: cursor! }))).toBe(
    'INVALID_CURSOR',
  )
  // The cursor itself is still valid here, but its revision no longer fits the text, hence the
  // other code.
  notes.a = 'y'
  expect(await refusal(() => readAgentDocument(scope, { cursor: cursor! }))).toBe('STALE_CURSOR')
})

const EDITS = [{ oldText: 'a', newText: 'b' }]
// The last column lists the field of each issue in the order reported. In the edit case a name and
// a description together give a single issue, on the name.
test.each<[string, object, string[]]>([
  ['create', {}, ['content', 'name', 'description']],
  ['create', { content: 'x', name: 'letters', description: 'd', edits: EDITS }, ['edits']],
  ['replace', {}, ['content']],
  ['edit', { name: 'letters', description: 'd' }, ['edits', 'name']],
  ['edit', { edits: EDITS }, []],
  ['delete', { content: 'x' }, ['content']],
])('whatever is wrong with "%s" %j is said at once', (action, given, fields) => {
  const request = { action, path: 'app://p', revision: 'r', operationId: 'o', ...given }
  const { error } = manageDocumentInput.safeParse(request)
  expect((error?.issues ?? []).map(({ path }) => path[0])).toEqual(fields)
})
