/*
 * Streams a story of 150 numbered lines from a model server in the test's own process and checks
 * that the assistant's pane shows it without gaps or repeats. The numbers make that visible:
 * `told` reads the lines back from the log, and the tests compare them with `LINES`. The tests
 * share one program and one conversation and have to run in this order, since the crash test
 * counts on the first story being in the log already. That test also replaces `program`, so
 * helpers take the page as an argument.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { log, messageField, openAssistant } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const LINES = Array.from({ length: 150 }, (_, line) => `Line ${line} of the tide.`)
/** It begins like a dialogue, line by line. */
const STORY = LINES.join(' ').replace(' Line 1 ', '\nLine 1 ')

let computer: Computer
let program: Program
let server: ModelServer
/**
 * Read anew whenever the server asks for an answer, so a test sets the pace of the next answer by
 * assigning it.
 */
let pauseMs = 12
beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  // Cuts the story of 3,189 characters into 266 pieces of at most 12. `[\s\S]` takes the line
  // break too, which `.` would drop.
  server = await startModelServer({
    answers: () => ({ reasoning: ['A tide.'], text: STORY.match(/[\s\S]{1,12}/g)!, pauseMs }),
  })
  program = await computer.startWithWindows()
  await program.ask(async (api, baseUrl) => {
    const provider = { name: 'Scripted', apiKey: 'any', defaultModel: 'scripted', baseUrl }
    await api.createModelProvider({ type: 'custom', ...provider })
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createChapter({ projectId, title: 'Ebb' })
  }, server.url)
  await program.page.reload()
})
// The program goes before the server it talks to.
afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

/** What the log says of the story: the same words twice, or a gap, would show. */
const told = async (page: Page) => {
  // Line breaks become spaces, so a sentence that wraps in the pane still matches. Without a match
  // the result is an empty list, not null.
  const text = (await log(page).innerText()).replaceAll(/\s+/g, ' ')
  return text.match(/Line \d+ of the tide\./g) ?? []
}

async function ask(page: Page, text: string): Promise<void> {
  await messageField(page).fill(text)
  await page.keyboard.press('Enter')
}

test('an answer beside the novel is whole, after reloads and in a second window', async () => {
  const { page } = program
  await openWritingRoom(page)
  await openAssistant(page)
  await ask(page, 'A tale, please')
  // Once a line shows, the answer has begun, and the second window and the reloads come in while
  // it may still be streaming.
  await expect.poll(() => told(page)).not.toEqual([])
  const other = await program.openWindow()
  await openWritingRoom(other)
  for (let reload = 0; reload < 5; reload++) {
    await page.reload()
    await log(page).getByText('A tale, please').waitFor()
  }
  // A visible Copy button is taken as the sign that the answer has ended.
  const done = 'button[aria-label="Copy"]:visible'
  for (const each of [page, other]) {
    await each.locator(done).last().waitFor()
    await expect.poll(() => told(each)).toEqual(LINES)
    // `told` flattens whitespace, so the break between the first two lines has to be checked on
    // the raw text.
    expect(await log(each).innerText()).toContain(`${LINES[0]}\n${LINES[1]}`)
    expect(await log(each).getByText('A tale, please').count()).toBe(1)
  }
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
})

test('the pane is as wide as its author makes it, and gives way in a small window', async () => {
  const { page } = program
  const widthOf = async (name: string) => (await page.locator(name).boundingBox())!.width
  await page.getByRole('separator', { name: 'AI assistant width' }).focus()
  for (let step = 0; step < 3; step++) await page.keyboard.press('ArrowLeft')
  // The width has to outlast a reload, so it can't live in the page's memory alone.
  await page.reload()
  await messageField(page).waitFor()
  // A precision of -1 allows a difference of less than 5 pixels, so 456 passes and 466 doesn't.
  await expect.poll(() => widthOf('aside')).toBeCloseTo(460, -1)
  await page.setViewportSize({ width: 880, height: 720 })
  await expect.poll(() => widthOf('main')).toBe(560)
  // Puts the larger window back for the tests that follow.
  await page.setViewportSize({ width: 1440, height: 860 })
})

test('the volume of a chapter has room beside the tools', async () => {
  const { page } = program
  const volume = page.locator('main header').getByText('Volume One', { exact: true })
  for (const width of [1140, 1440]) {
    await page.setViewportSize({ width, height: 860 })
    // The difference is 0 when the name fits its box, and positive when part of it is cut off.
    await expect.poll(() => volume.evaluate((name) => name.scrollWidth - name.clientWidth)).toBe(0)
  }
})

test('after a crash every word that was shown is there once, and the end says why', async () => {
  const { page } = program
  pauseMs = 100 // or it would be over before the crash
  await ask(page, 'Another one')
  // 150 lines belong to the first answer, so at least 156 means that the second is well under way.
  await expect.poll(async () => (await told(page)).length).toBeGreaterThan(LINES.length + 5)
  const shown = await told(page)
  await program.kill()
  program = await computer.startWithWindows()
  await openWritingRoom(program.page)
  await log(program.page).getByText('Interrupted').waitFor()
  const after = await told(program.page)
  expect(after.slice(0, shown.length)).toEqual(shown)
  // The first story whole, then an unbroken beginning of the second: with 160 lines, `LINES` and
  // its first ten.
  expect(after).toEqual([...LINES, ...LINES.slice(0, after.length - LINES.length)])

  pauseMs = 12
  await program.page.getByRole('button', { name: 'Continue', exact: true }).click()
  // Continuing tells the story from its start below the interrupted part, which stays: 160 lines
  // become 310.
  await expect.poll(() => told(program.page)).toEqual([...after, ...LINES])
})
