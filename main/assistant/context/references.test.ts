import { expect, test } from 'vitest'
import { createChapter, createProject } from '../../novel/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { createAiAssistantSession } from '../record/index.ts'
import { renderReferences } from './references.ts'

test('what the author has selected and pointed at is told by names, and cut to its room', async () => {
  const database = new LocalDatabase(':memory:')
  const render = await database.writeTransaction((db) => {
    const { id: projectId } = createProject(db, { title: 'Tides', language: 'en-US' })
    const { id: chapterId } = createChapter(db, { projectId, title: 'The Lamp' })
    const scope = { scopeType: 'project', projectId } as const
    const { id: sessionId } = createAiAssistantSession(db, scope)
    const where = { projectId, chapterId, label: 'The Lamp' }
    return (text: string) =>
      renderReferences(
        db,
        { ...scope, sessionId },
        [
          { type: 'chapter', ...where, orderIndex: 1 },
          { type: 'selection', ...where, text },
        ],
        'en-US',
      )
  })
  expect(render('The sheep stood.')).toBe(
    `[Selected by the author in chapter 1, "The Lamp"]
The sheep stood.
[End of the selection]
[The author means: chapter "The Lamp", d1]`,
  )
  expect(render('x'.repeat(20_000)).length).toBeLessThan(14_200)
  database.close()
})
