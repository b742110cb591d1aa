/*
 * Takes one novel with one chapter through the life of two synced computers: first upload, cover,
 * writing on both, conflicting titles, and deletion with restore. The tests form a single story
 * and can't be run apart or in another order, since each needs the text, the open chapter or the
 * sync state left by those before it. Unlike a pair that starts in sync, these programs start
 * signed out, because turning sync on is itself the first thing tested. The page shows what an
 * author would see, while `ask` prepares data and reads what a program has stored.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'
import { TwoComputers } from './two-computers.ts'

const NOVEL = 'Letters from the Tide'
const pair = new TwoComputers({ pace: 0.05 })
let atDesk: Program
let inTrain: Program

beforeAll(async () => {
  ;[atDesk, inTrain] = await pair.start()
})
afterAll(() => pair.dispose())

const turnOn = ({ page }: Program) => page.getByRole('button', { name: 'Turn on cloud sync' }).click()
const prose = (page: Page) => page.getByRole('textbox', { name: 'Chapter prose' })

async function openChapter({ page }: Program): Promise<void> {
  await openWritingRoom(page, NOVEL)
  await page.getByRole('button', { name: /The lamp$/ }).click()
  // The prose can be on the page before it accepts typing, so callers get it only once it is
  // editable.
  await expect.poll(() => prose(page).getAttribute('contenteditable')).toBe('true')
}

test('whoever turns sync on finds their novels on the empty shelf of another computer', async () => {
  await atDesk.signIn('lin')
  await atDesk.ask(async (api, title) => {
    // The novel exists before sync is turned on, so turning it on has to send up what was already
    // there.
    const { id } = await api.createProject({ title, language: 'en-US' })
    await api.createChapter({ projectId: id, title: 'The lamp' })
  }, NOVEL)
  await turnOn(atDesk)
  await atDesk.page.getByText('Cloud sync is on.').waitFor()

  await inTrain.signIn('lin')
  // The cloud's novel is announced before sync is on in the train. It reaches the shelf only after
  // the button is pressed.
  await inTrain.page.getByText('You have 1 novel in the cloud').waitFor()
  await turnOn(inTrain)
  const shelf = inTrain.page.getByRole('main').getByRole('listitem')
  await shelf.filter({ hasText: NOVEL }).waitFor()
  await inTrain.page.getByText('Cloud sync is on.').waitFor()
})

test('a cover that is chosen on one is on the shelf of the other', async () => {
  const cover = join(pair.folder, 'cover.png')
  await sharp({ create: { width: 300, height: 400, channels: 3, background: 'navy' } })
    .png()
    .toFile(cover)
  // The listener must be in place before the call below, which opens the file chooser and needs an
  // answer to go on. Awaiting it here would wait for a chooser that nobody has opened yet.
  const chosen = atDesk.page.waitForEvent('filechooser').then((chooser) => chooser.setFiles(cover))
  await atDesk.ask(async (api) => {
    const [novel] = await api.listProjects()
    const staged = await api.stageUploadedImage({ purpose: 'project-cover' })
    await api.commitProjectCover({ projectId: novel!.id, stagedToken: staged!.token })
  })
  await chosen
  const picture = inTrain.page.getByRole('main').locator('img:visible').first()
  // `naturalWidth` is 0 until an image has loaded, so a broken picture doesn't pass. The short
  // timeout makes a missing one fail quickly; the caller turns that into 0 and tries again.
  const width = () =>
    picture.evaluate((image: HTMLImageElement) => image.naturalWidth, undefined, { timeout: 1000 })
  await expect
    .poll(
      async () => {
        for (const program of [atDesk, inTrain]) await program.ask((api) => api.retrySyncNow())
        return width().catch(() => 0)
      },
      { interval: 1000 },
    )
    .toBeGreaterThan(0)
})

test('what is written on one comes to the other by itself, whether or not the chapter is open there', async () => {
  await openChapter(atDesk)
  await prose(atDesk.page).click()
  await atDesk.page.keyboard.type('The lamp answered.')
  const wordsInTrain = () =>
    inTrain.ask(async (api) => {
      const [novel] = await api.listProjects()
      return (await api.listChapters({ projectId: novel!.id })).map(({ wordCount }) => wordCount)
    })
  // "The lamp answered." has three words, in the novel's only chapter. Nobody calls `retrySyncNow`
  // here, because the text has to come by itself, and the train hasn't opened the chapter yet.
  await expect.poll(wordsInTrain, { timeout: 120_000 }).toEqual([3])
  await openChapter(inTrain)
  await prose(inTrain.page).click()
  await inTrain.page.keyboard.press('Control+End')
  await inTrain.page.keyboard.type(' Nobody had asked.')
  const both = 'The lamp answered. Nobody had asked.'
  await prose(atDesk.page).getByText(both).waitFor()
  expect((await prose(inTrain.page).innerText()).trim()).toBe(both)
})

/**
 * The text after the next test: 'Then: ' typed in the train at the front, the sentences of the
 * test before, and the character composed at the desk at the end. The deletion test expects
 * exactly this text back.
 */
const WRITTEN = 'Then: The lamp answered. Nobody had asked.灯'

test('Chinese that is composed while the other computer writes in the same paragraph stays whole', async () => {
  const { page } = atDesk
  await prose(page).click()
  await page.keyboard.press('Control+End')
  const devtools = await page.context().newCDPSession(page)
  // Leaves 'deng' as an unfinished composition with the caret behind its four letters, as an input
  // method does before a character is picked.
  await devtools.send('Input.imeSetComposition', { text: 'deng', selectionStart: 4, selectionEnd: 4 })
  await prose(inTrain.page).click()
  await inTrain.page.keyboard.press('Control+Home')
  await inTrain.page.keyboard.type('Then: ')
  const textAtDesk = () =>
    atDesk.ask(async (api) => {
      const [novel] = await api.listProjects()
      const [chapter] = await api.listChapters({ projectId: novel!.id })
      return (await api.getChapter({ id: chapter!.id }))?.plainText
    })
  // Asks the program for its text and not the page. The other computer's words must have arrived
  // while the composition is still open, or the test would prove nothing.
  await expect.poll(textAtDesk).toContain('Then: ')
  // Finishes the composition: the character takes the place of 'deng', of which nothing may
  // remain.
  await devtools.send('Input.insertText', { text: '灯' })
  await devtools.detach()
  for (const program of [atDesk, inTrain]) await prose(program.page).getByText(WRITTEN).waitFor()
})

test('what was changed on each while the line was down is decided in the trash, for both', async () => {
  // With the cloud out, neither computer can hear of the other's title, so both change the chapter
  // from the same state.
  pair.cloud.isOut = () => true
  const rename = (program: Program, title: string) =>
    program.ask(async (api, given) => {
      const [novel] = await api.listProjects()
      const [chapter] = await api.listChapters({ projectId: novel!.id })
      await api.updateChapter({ id: chapter!.id, title: given })
    }, title)
  await rename(atDesk, 'Again: The lamp')
  await rename(inTrain, 'Once more: The lamp')
  pair.cloud.isOut = () => false
  for (const program of [atDesk, inTrain]) await program.ask((api) => api.retrySyncNow())
  // Whoever was later hears of it.
  const found = await Promise.any(
    [atDesk, inTrain].map(async (program) => {
      await program.page.getByRole('button', { name: 'Look at it' }).click({ timeout: 90_000 })
      return program
    }),
  )
  const { page } = found
  await page
    .getByRole('button', { name: /The lamp$/ })
    .first()
    .click()
  await page.getByRole('radio', { name: 'The other one' }).click()
  // Read from the field, because the "other" title depends on which computer found the conflict.
  // The pattern below fits both candidates.
  const chosen = await page.getByRole('textbox', { name: 'The text that stays' }).inputValue()
  expect(chosen).toMatch(/: The lamp$/)
  await page.getByRole('button', { name: 'Use the other one’s' }).click()
  await page.getByRole('heading', { name: 'Replaced by sync' }).waitFor()
  const titles = (program: Program) =>
    program.ask(async (api) => {
      const [novel] = await api.listProjects()
      return (await api.listChapters({ projectId: novel!.id })).map(({ title }) => title)
    })
  for (const program of [atDesk, inTrain]) {
    await program.ask((api) => api.retrySyncNow())
    await expect.poll(() => titles(program)).toEqual([chosen])
  }
  // That computer is on the trash page now. Going back to the chapter makes sure that the desk has
  // it open, whichever of the two was found, and the next test needs that.
  await openChapter(found)
})

test('a chapter that is deleted on one comes back on the other, where it is open, with all its text', async () => {
  await inTrain.ask(async (api) => {
    const [novel] = await api.listProjects()
    const [chapter] = await api.listChapters({ projectId: novel!.id })
    await api.deleteChapter({ id: chapter!.id })
  })
  const { page } = atDesk
  await page.getByText('This chapter was deleted elsewhere.').waitFor({ timeout: 90_000 })
  await page.getByRole('button', { name: 'Restore', exact: true }).click()
  // The notice must be gone and the prose editable again before the text is compared.
  await page.getByText('This chapter was deleted elsewhere.').waitFor({ state: 'detached' })
  await expect.poll(() => prose(page).getAttribute('contenteditable')).toBe('true')
  expect((await prose(page).innerText()).trim()).toBe(WRITTEN)
})

test('a novel that is deleted on one can be restored on the other, where somebody writes in it', async () => {
  await inTrain.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.deleteProject({ id: novel!.id })
  })
  const { page } = atDesk
  // The desk is still in the chapter, so the offer to restore has to appear there without anyone
  // leaving the page.
  await page.getByRole('button', { name: 'Restore', exact: true }).click({ timeout: 90_000 })
  await page.getByRole('button', { name: 'Restore', exact: true }).waitFor({ state: 'detached' })
  // The array must have exactly one entry, so a second copy of the novel would fail as well.
  expect(await atDesk.ask((api) => api.listProjects())).toMatchObject([{ title: NOVEL }])
})
