/*
 * Checks how the log shows what the assistant has read or found: a chapter that can be opened, an
 * outline in the author's words, and a search hit under the chapter's name. The tests share one
 * conversation about a chapter that has both prose and an outline summary, so its log grows from
 * test to test.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { callOf } from '../../backend/models/index.ts'
import { Conversation, log } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  const chapterId = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const outlineSummary = 'Wren finds a letter.'
    return (await api.createChapter({ projectId, title: 'Tide 1', outlineSummary })).id
  })
  await writeChapter(talk.program, chapterId, 'The tide went out.')
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

/** Lets the assistant read this, and answers the line that says so. */
async function readLine(kind: string) {
  await talk.send('Look', callOf('read_document', { kind, name: 'Tide 1' }), {
    text: [`I know the ${kind}.`],
  })
  await log(talk.page).getByText(`I know the ${kind}.`).waitFor()
  // The line sits inside a folded "Done" entry. `last` picks the newest one, as earlier tests
  // leave theirs in the same log.
  await log(talk.page).getByRole('button', { name: /Done/ }).last().click()
  return log(talk.page).locator('[data-tool-state]').last()
}

test('a chapter that the assistant has read opens from there', async () => {
  const line = await readLine('chapter')
  await line.getByRole('button', { name: /open/i }).first().waitFor()
})

test('an outline that the assistant has read is shown in the words of its author', async () => {
  const line = await readLine('chapter-outline')
  await line.getByRole('button').first().click()
  await line.getByText('Wren finds a letter.').waitFor()
  // The name of the field must not show through in place of readable text.
  expect(await line.innerText()).not.toContain('outlineSummary')
})

test('a chapter that the assistant has found is offered by its name', async () => {
  // The query occurs in the prose, "The tide went out.", but not in the title, so the name "Tide
  // 1" has to come from the hit.
  await talk.send('Find it', callOf('find_documents', { query: 'tide went', in: 'text' }), {
    text: ['It is in Tide 1.'],
  })
  await log(talk.page).getByText('It is in Tide 1.').waitFor()
  await log(talk.page).getByRole('button', { name: /Done/ }).last().click()
  await log(talk.page)
    .getByRole('button', { name: /tide went/ })
    .click()
  await log(talk.page).getByRole('button', { name: 'Tide 1', exact: true }).last().waitFor()
})
