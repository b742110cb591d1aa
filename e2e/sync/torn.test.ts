/*
 * Has two computers write at the end of the same open chapter and checks that neither tears the
 * other's words apart. The first half lets a sentence arrive in the middle of slow typing; the
 * second lets one arrive after a pause, when typing has to go on behind it. `pair.cloud.isOut`
 * decides when the sentence can travel.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'
import { TwoComputers } from './two-computers.ts'

const pair = new TwoComputers({ pace: 0.05 })
let atDesk: Program
let inTrain: Program

/** Both have one chapter open. */
beforeAll(async () => {
  ;[atDesk, inTrain] = await pair.startInSync()
  await atDesk.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createChapter({ projectId, title: 'The lamp' })
  })
  const chapters = async (api: Parameters<Parameters<Program['ask']>[0]>[0]) => {
    await api.retrySyncNow()
    const [novel] = await api.listProjects()
    return novel ? (await api.listChapters({ projectId: novel.id })).length : 0
  }
  // There is a single chapter, so a sum of 2 means that each computer has it.
  const isThere = async () => (await atDesk.ask(chapters)) + (await inTrain.ask(chapters)) === 2
  await vi.waitUntil(isThere, { interval: 500, timeout: 60_000 })
  for (const { page } of [atDesk, inTrain]) {
    await page.reload()
    await openWritingRoom(page)
    await page.locator('[data-chapter-prose][contenteditable=true]').waitFor()
  }
})
afterAll(() => pair.dispose())

const prose = ({ page }: Program) => page.getByRole('textbox', { name: 'Chapter prose' })
const textOf = async (program: Program) => (await prose(program).innerText()).trim()

async function goToEnd(program: Program): Promise<void> {
  await prose(program).click()
  await program.page.keyboard.press('Control+End')
}

test('whoever types where another computer has written keeps each word whole, and goes on at the end after a pause', async () => {
  await goToEnd(atDesk)
  await atDesk.page.keyboard.type('The tide went out.')
  await prose(inTrain).getByText('The tide went out.').waitFor()
  const sentence = ' Nobody in the train had asked for the lamp, and nobody answered.'
  // The line is cut so that the desk's sentence can't arrive before the typing in the train has
  // begun.
  pair.cloud.isOut = () => true
  for (const program of [atDesk, inTrain]) await goToEnd(program)
  await atDesk.page.keyboard.type(' At the desk it burned.')
  // Not awaited on purpose. 65 characters at 300 ms each take about 19.5 seconds, and the desk's
  // sentence has to arrive within them.
  const typing = inTrain.page.keyboard.type(sentence, { delay: 300 })
  pair.cloud.isOut = () => false
  await prose(inTrain).getByText('At the desk it burned.').waitFor()
  // The end of the sentence is still missing, which proves that the other text came in during the
  // typing.
  expect(await textOf(inTrain)).not.toContain('nobody answered.')
  await typing
  const both = [expect.stringContaining(sentence.trim()), expect.stringContaining('At the desk it burned.')]
  for (const one of both) expect(await textOf(inTrain)).toEqual(one)
  await expect.poll(() => textOf(atDesk)).toBe(await textOf(inTrain))

  await goToEnd(inTrain)
  // Moves the page's clock a minute ahead, so the pause needn't be waited for.
  await inTrain.page.clock.setSystemTime(Date.now() + 60_000)
  await goToEnd(atDesk)
  await atDesk.page.keyboard.type(' Then it went out.')
  await prose(inTrain).getByText('Then it went out.').waitFor()
  // The caret isn't moved again, so the text must land behind what has just arrived.
  await inTrain.page.keyboard.type(' So did the train.')
  expect(await textOf(inTrain)).toMatch(/Then it went out\. So did the train\.$/)
})
