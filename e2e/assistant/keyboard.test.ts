/*
 * Checks where the keyboard's input lands while a chapter and the assistant stand side by side,
 * and that the log follows a growing answer. The tests share one conversation and build on each
 * other: the second expects the draft "Who calls?" and the prose that the first has typed. Text is
 * mostly typed with `page.keyboard`, which writes to whatever has the focus, so a focus in the
 * wrong place shows up as text in the wrong field.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Conversation, log, messageField } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  const chapterId = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId, title: 'Ebb' })).id
  })
  await writeChapter(talk.program, chapterId, 'The line is dead.')
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

const prose = () => talk.page.getByRole('textbox', { name: 'Chapter prose' })

test('whoever writes on in a chapter writes there, with the assistant open beside it or just closed', async () => {
  const { page } = talk
  // `and` asks for both conditions, so this waits until the text box can be edited.
  const openProse = prose().and(page.locator('[contenteditable=true]'))
  // Whoever leaves a chapter before it stands there has no place in it.
  await openProse.waitFor()
  await messageField(page).fill('Who calls')
  await page.getByRole('button', { name: 'Bookshelf' }).click()
  await page.getByRole('button', { name: 'Keep writing' }).click()
  await expect.poll(() => messageField(page).innerText()).toBe('Who calls')
  await openProse.waitFor()
  // Nothing is clicked first: the prose must have got the focus back by itself.
  await page.keyboard.type(' It rings.')
  await expect.poll(() => prose().textContent()).toBe('The line is dead. It rings.')

  await messageField(page).click()
  // The shortcut closes the assistant, and the focus has to pass to the prose. Pressed again, it
  // opens the assistant with its draft and the cursor at the draft's end.
  await page.keyboard.press('Control+i')
  await messageField(page).waitFor({ state: 'detached' })
  await page.keyboard.type(' Twice.')
  await expect.poll(() => prose().textContent()).toBe('The line is dead. It rings. Twice.')
  await page.keyboard.press('Control+i')
  await page.keyboard.type('?')
  await expect.poll(() => messageField(page).innerText()).toBe('Who calls?')
})

test('a message that comes back unsent leaves the keyboard where the author writes by then', async () => {
  const { page, program } = talk
  const path = join(talk.computer.folder, 'map.png')
  await page.screenshot({ path })
  // This model can't look at pictures.
  await page.locator('[data-assistant-composer-area] input[type=file]').setInputFiles(path)
  await page.getByRole('img', { name: 'map.png' }).waitFor()
  // The main process is frozen so that the refusal can't arrive before the author has moved on to
  // the prose. Without this the outcome would hang on which of the two is faster.
  process.kill(program.mainPid, 'SIGSTOP')
  await messageField(page).press('Enter')
  await prose().click()
  await page.keyboard.press('Control+End')
  process.kill(program.mainPid, 'SIGCONT')
  await page.getByRole('alert').getByText('This model can’t look at pictures.').waitFor()
  await page.keyboard.type(' Nobody speaks.')
  await expect.poll(() => messageField(page).innerText()).toBe('Who calls?')
  await expect.poll(() => prose().textContent()).toMatch(/Twice\. Nobody speaks\.$/)
})

test('an answer is followed to its end, also after a message that has made the field grow', async () => {
  const { page } = talk
  const tale = (name: string) => ({ text: Array.from({ length: 200 }, (_, wave) => `${name} ${wave}. `) })
  await page.getByRole('button', { name: 'New conversation' }).click()
  await talk.send('A tale', tale('Ebb'))
  await log(page).getByText('Ebb 199.').waitFor()
  const height = () => log(page).evaluate(({ clientHeight }) => clientHeight)
  const before = await height()
  // Six line breaks make the field seven lines high, which takes its room from the log. The next
  // lines wait until the log has shrunk by more than 50 pixels.
  await messageField(page).fill('Another one\n\n\n\n\n\nof the sea')
  await expect.poll(height).toBeLessThan(before - 50)
  await page.waitForTimeout(300)
  talk.answers = [{ ...tale('Flood'), pauseMs: 5 }]
  await page.keyboard.press('Enter')
  await log(page).getByText('Flood 199.').waitFor()
  // What still lies below the visible part, in pixels. With 3000 of content, 500 visible and 2500
  // scrolled, it is 0; the limit of 5 leaves room for rounding.
  const hidden = () =>
    log(page).evaluate(({ scrollHeight, clientHeight, scrollTop }) => scrollHeight - clientHeight - scrollTop)
  await expect.poll(hidden).toBeLessThan(5)
})
