import { afterAll, beforeAll, expect, test } from 'vitest'
import { callOf } from '../../backend/models/index.ts'
import { Conversation, log, YES } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  const id = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId, title: 'Ebb' })).id
  })
  const lines = Array.from({ length: 90 }, (_, line) => `The tide takes line ${line}.`)
  await writeChapter(talk.program, id, lines.join('\n'))
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

test('whoever agrees to a change far down in the open chapter sees it there', async () => {
  const { page } = talk
  const edits = [{ oldText: 'takes line 70', newText: 'gives line 70 back' }]
  await talk.send(
    'Line 70 comes back',
    callOf('read_document', { kind: 'chapter', name: 'Ebb', filter: null }),
    callOf('edit_document', { kind: 'chapter', name: 'Ebb', filter: null, edits }),
  )
  await log(page).getByRole('button', { name: YES }).click()
  const passage = page.getByRole('textbox', { name: 'Chapter prose' }).getByText('gives line 70 back')
  // Runs in the page, so `innerHeight` is that window's. The line must lie inside it from top to
  // bottom, not just touch it.
  const isInSight = (line: Element) => {
    const { top, bottom } = line.getBoundingClientRect()
    return top > 0 && bottom < innerHeight
  }
  await expect.poll(() => passage.evaluate(isInSight)).toBe(true)
})
