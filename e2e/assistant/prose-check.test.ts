/*
 * Has a scripted assistant check the prose of a Chinese chapter and looks for the marked phrases
 * in the pane. The chapter is written before the conversation opens beside the novel, and the
 * check gets its chapter from the result of the listing before it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { callOf, resultOf } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  const chapterId = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
    return (await api.createChapter({ projectId, title: '大潮前夜' })).id
  })
  // Holds 若无其事 twice, 忽然 once and 走私 once, which makes the 4 findings in three phrases that the
  // test expects.
  await writeChapter(talk.program, chapterId, '他若无其事，忽然走私了一船信。又若无其事。')
  await talk.openBeside('潮汐')
})
afterAll(() => talk.end())

test('the assistant finds in a chapter what the editor marks there', async () => {
  const { page } = talk
  await talk.send(
    'Is there anything worn in it?',
    callOf('list_chapters', {}),
    callOf('lint_prose', { chapter: resultOf('list_chapters.items.0.ref') }),
    { text: ['Three phrases.'] },
  )
  await log(page).getByText('Three phrases.').waitFor()
  // Opens the finished steps, where the entry of the check is found.
  await log(page).getByRole('button', { name: /^Done/ }).last().click()
  await log(page)
    .getByRole('button', { name: /^Prose of 大潮前夜, checked.*4 found/ })
    .click()
  for (const words of ['若无其事', '忽然', '走私'])
    await log(page).getByText(words, { exact: true }).waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
})
