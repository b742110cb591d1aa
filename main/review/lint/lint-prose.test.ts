/*
 * Drives the prose check as a model would: by tool name, through a scripted conversation. Before
 * each test a project with one banned word and one chapter of prose is set up. The offsets of the
 * hits are held against the text that the reading tool returns, so both tools must count alike.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { mentionObject } from '../../assistant/calls/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../../novel/index.ts'
import { patchAppPreferences } from '../../shell/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import '../index.ts'

let talk: ScriptedConversation
let chapter: string

beforeEach(async () => {
  let [projectId, chapterId] = ['', '']
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: '潮汐' }).id
      chapterId = createChapter(db, { projectId, title: '大潮前夜' }).id
      patchAppPreferences(db, { customBannedWords: ['船票'] })
    })
    return { scopeType: 'project', projectId }
  })
  // The banned word stands once beside the worn phrase and forty times on lines of its own, hence
  // 41. With the worn phrase and the ending the total is 43, more than the tool lists.
  const text = `雨停了。\n\n　　他若无其事，撕了船票。\n${'船票。\n'.repeat(40)}一切，才刚刚开始。\n`
  await requireChapterDocumentService().applyProseEdit(chapterId, { mode: 'append', text, writer: 'author' })
  chapter = await talk.database.writeTransaction((db) =>
    mentionObject(db, { sessionId: talk.sessionId, scopeType: 'project', projectId }, 'chapter', chapterId),
  )
})
afterEach(() => talk.end())

const lint = (args: object) => ({ name: 'lint_prose', args: { chapter, ...args } })

test('the model hears what the editor marks, at the places that it reads', async () => {
  const [all, text] = await talk.call([lint({}), { name: 'read_document', args: { kind: 'chapter' } }])
  expect(all).toMatchObject({
    chapter,
    total: 43,
    totals: { 'phrasing.cliche': 1, 'compliance.banned': 41, 'phrasing.ending': 1 },
  })
  const hits = all!.hits as { start: number; end: number; excerpt: string }[]
  expect(hits).toHaveLength(30)
  const { content } = text as { content: string }
  for (const { start, end, excerpt } of hits) expect(content.slice(start, end)).toBe(excerpt)

  const [{ start, end } = { start: 0, end: 0 }] = hits
  // The first hit is the worn phrase. A range over just its last character still touches it, while
  // one that ends where it starts does not, because ends are exclusive. The range 5 to 5 is empty
  // and fails the schema, and c99 names no chapter here.
  const [touched, before, none, unknown] = await talk.call([
    lint({ range: { start: end - 1, end } }),
    lint({ range: { start: 0, end: start } }),
    lint({ range: { start: 5, end: 5 } }),
    { name: 'lint_prose', args: { chapter: 'c99' } },
  ])
  expect(touched).toMatchObject({ total: 1, hits: [{ category: 'phrasing.cliche', excerpt: '若无其事' }] })
  expect(before).toMatchObject({ total: 0, totals: {}, hits: [] })
  expect(none).toMatchObject({ ok: false })
  expect(unknown).toMatchObject({ ok: false })
})
