/*
 * Checks which references of a message reach the model, and in what words. Each test has a fresh
 * in-memory database, which it fills through the modules' own create functions, so that names and
 * handles come from real records. Most tests render references inside or from a write transaction
 * and compare the text; the one for the latest chapter needs no records, since it only filters a
 * list.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { createChapter, createProject, updateChapter } from '../../novel/index.ts'
import { type Connection, LocalDatabase } from '../../runtime/index.ts'
import { createAsset } from '../../story/index.ts'
import { createAiAssistantSession } from '../record/index.ts'
import { pointedAt, renderReferences } from './references.ts'

let database: LocalDatabase
beforeEach(() => (database = new LocalDatabase(':memory:')))
afterEach(() => database.close())

const inProject = (db: Connection, projectId: string) => {
  const scope = { scopeType: 'project', projectId } as const
  return { ...scope, sessionId: createAiAssistantSession(db, scope).id }
}

test('what the author has selected and pointed at is told by its present name, and cut to its room', async () => {
  const render = await database.writeTransaction((db) => {
    const { id: projectId } = createProject(db, { title: 'Tides', language: 'en-US' })
    const { id: chapterId } = createChapter(db, { projectId, title: 'The Lamp' })
    // Renamed after its creation, so that the label "The Lamp" in the references is out of date
    // and the title has to come from the record.
    updateChapter(db, { id: chapterId, title: 'The Lantern' })
    const scope = inProject(db, projectId)
    const where = { projectId, chapterId, label: 'The Lamp' }
    return (text: string) =>
      renderReferences(
        db,
        scope,
        [
          { type: 'chapter', ...where, orderIndex: 1 },
          { type: 'selection', ...where, text },
        ],
        'en-US',
      )
  })
  // The selection yields no referent of its own, so the chapter is named once, behind the selected
  // text.
  expect(render('The sheep stood.')).toBe(
    `[Selected by the author in chapter 1, "The Lantern"]
The sheep stood.
[End of the selection]
[The author means: chapter "The Lantern", d1]`,
  )
  // The naming line takes 45 of the 14,000 characters, which leaves 13,955 for the selection. Its
  // frame isn't counted, hence a bound somewhat above 14,000.
  expect(render('x'.repeat(20_000)).length).toBeLessThan(14_200)
})

test('the model hears of a template that it can read no more', async () => {
  const text = await database.writeTransaction((db) => {
    const { id: sessionId } = createAiAssistantSession(db, { scopeType: 'global' })
    const scope = { scopeType: 'global', projectId: null, sessionId } as const
    // No template was created, so the lookup finds none and the label is the only name left to
    // tell.
    return renderReferences(db, scope, [{ type: 'template', templateId: 't', label: 'Slow Fire' }], 'en-US')
  })
  expect(text).toContain('"Slow Fire" that the author means was deleted')
})

test('the latest chapter is only meant when the author has pointed at it', () => {
  const latest = { type: 'latest_written_chapter', projectId: 'p', label: 'Latest' } as const
  const anna = { type: 'asset', projectId: 'p', assetId: 'a', label: 'Anna' } as const
  expect(pointedAt([latest])).toEqual([])
  // A tag for Anna doesn't keep the latest chapter: the tag must have that same type.
  expect(pointedAt([anna, latest], [{ kind: 'tag', ref: anna }])).toEqual([anna])
  expect(pointedAt([latest], [{ kind: 'tag', ref: latest }])).toEqual([latest])
})

test('only what no tool of the conversation could read brings its text along', async () => {
  const { own, other, general } = await database.writeTransaction((db) => {
    const { id: projectId } = createProject(db, {
      title: 'Tides',
      language: 'en-US',
      description: 'A ferry.',
    })
    const asset = { projectId, type: 'character', name: 'Anna', coreSetting: 'She owes Bo.' } as const
    const { id: assetId } = createAsset(db, { ...asset, importance: 5 })
    const { id: elsewhere } = createProject(db, { title: 'Hills', language: 'en-US' })
    const anna: AiAgentTaskReference = { type: 'asset', projectId, assetId, label: 'Anna' }
    const novel: AiAgentTaskReference = { type: 'project', projectId, label: 'Tides' }
    const global = { scopeType: 'global', projectId: null } as const
    const { id: sessionId } = createAiAssistantSession(db, { scopeType: 'global' })
    // Each reference is rendered alone, so that Anna's text can't come from the novel's overview.
    const render = (scope: Parameters<typeof renderReferences>[1]) =>
      [[novel], [anna]].map((references) => renderReferences(db, scope, references, 'en-US'))
    return {
      own: render(inProject(db, projectId)),
      other: render(inProject(db, elsewhere)),
      general: render({ ...global, sessionId }),
    }
  })
  // In the novel's own conversation both references are named without their text.
  expect(own.join()).not.toMatch(/ferry|owes/)
  for (const [novel, anna] of [other, general]) {
    // [^]* also crosses line breaks, so the overview and the asset may stand on different lines.
    expect(novel).toMatch(/Novel overview: A ferry\.[^]*Anna \(character, importance 5\): She owes Bo\./)
    expect(anna).toMatch(/asset "Anna"[^]*She owes Bo\./)
  }
})
