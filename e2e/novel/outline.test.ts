/*
 * Checks how the outline keeps the summaries of chapters while they are edited in place: against a
 * second window, Escape, a shortcut, an input method and signing out. A summary is shown as a
 * button that becomes a field when clicked, so the tests find it by its current text and compare
 * it with what the api returns. They share one novel with two chapters, and each starts from the
 * texts that the one before has stored.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { compose } from '../input-method.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    for (const title of ['The lamp', 'The storm'])
      await api.createChapter({ projectId, title, outlineSummary: `${title} goes out.` })
    await api.createPlotline({ projectId, name: 'The feud', tags: ['foreshadowing'] })
  })
  await program.page.reload()
  await openOutline(program.page)
})
afterAll(() => computer.dispose())

async function openOutline(page: Page): Promise<void> {
  await openWritingRoom(page)
  await page.getByRole('button', { name: 'Outline', exact: true }).click()
}
/**
 * Exact, because names otherwise match by substring: "The lamp goes out." would also find "The
 * lamp goes out. Nobody sees it." and could not tell the old text from the new.
 */
const button = (name: string, page = program.page) => page.getByRole('button', { name, exact: true })
/**
 * Asks the api and not the window, so text that merely stands in a field does not count as saved.
 * The lamp's summary is at index 0, the storm's at 1.
 */
const summaries = () =>
  program.ask(async (api) => {
    const [novel] = await api.listProjects()
    const chapters = await api.listChapters({ projectId: novel!.id })
    return chapters.map(({ outlineSummary }) => outlineSummary)
  })

test('of one text that two windows have written both versions stand there, until one is kept', async () => {
  const { page } = program
  const other = await program.openWindow()
  await openOutline(other)
  await button('The lamp goes out.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Nobody sees it.')
  await button('The lamp goes out.', other).click()
  await other.keyboard.press('Control+a')
  await other.keyboard.type('The lamp burns.')
  await button('The storm goes out.', other).click()
  // The other window has saved by moving on to the next field. The first still holds its longer
  // sentence, which started from the text that has just been replaced.
  await expect.poll(summaries).toEqual(['The lamp burns.', 'The storm goes out.'])

  // Leaving the field is what brings the two versions together, and the question with them.
  await button('The storm goes out.').click()
  await page.getByText('Which text stays?').waitFor()
  // For another window that is no rest of a crash.
  const third = await program.openWindow()
  await openOutline(third)
  // Waits for the stored text first, since a count of zero would also hold on a page that has not
  // loaded.
  await button('The lamp burns.', third).waitFor()
  expect(await button('Keep mine', third).count()).toBe(0)
  await third.close()
  await button('Keep mine').click()
  await expect.poll(async () => (await summaries())[0]).toBe('The lamp goes out. Nobody sees it.')
  await button('The lamp goes out. Nobody sees it.', other).waitFor()
  await other.close()
})

test('Escape in the middle of a text asks before it takes that away', async () => {
  const { page } = program
  // The test before clicked on this same text, so a field may still be open; Escape puts it away
  // before the button is looked for.
  await page.keyboard.press('Escape')
  await button('The storm goes out.').click()
  await page.keyboard.type(' Nobody is at sea.')
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard', exact: true }).click()
  // The button bears the old sentence again, without the words about the sea.
  await button('The storm goes out.').waitFor()
})

test('a shortcut that leads away in the middle of a text saves it', async () => {
  const { page } = program
  await page.keyboard.press('Escape')
  await button('The storm goes out.').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('The storm calms down.')
  // Pressed with the caret still in the field: neither a click elsewhere nor a confirming key has
  // saved the text before.
  await page.keyboard.press('Control+n')
  await page.getByRole('textbox', { name: 'Chapter title' }).waitFor()
  await expect.poll(async () => (await summaries())[1]).toBe('The storm calms down.')
  // Gives up the new chapter. The last test expects exactly two summaries, and a third chapter
  // would add one.
  await page.keyboard.press('Escape')
})

test('every view of the outline, and the settings of the novel, can be read by ear', async () => {
  const { page } = program
  await button('Outline').click()
  for (const view of ['Volumes', 'Plotlines', 'Foreshadowing']) {
    await page.getByRole('radio', { name: view }).click()
    await page.getByRole('heading', { level: 1 }).waitFor()
    expect(await accessibilityFaultsOf(page)).toEqual([])
  }
  await button('Settings').click()
  for (const section of ['Writing rules', 'Project memory', 'Details']) {
    await button(section).click()
    await page.getByRole('heading', { name: section }).waitFor()
    expect(await accessibilityFaultsOf(page)).toEqual([])
  }
})

test('a plan is written through an input method from field to field, and signing out in the middle of one saves it', async () => {
  const { page } = program
  await button('Outline').click()
  await page.getByRole('radio', { name: 'Volumes' }).click()
  // Handed to the first compose call below. It changes the other chapter's title through the api
  // and waits until this window shows it, so the outline changes while the lamp's text is being
  // written, which must not disturb the characters.
  const renamed = async () => {
    await program.ask(async (api) => {
      const [novel] = await api.listProjects()
      const [, storm] = await api.listChapters({ projectId: novel!.id })
      await api.updateChapter({ id: storm!.id, title: 'The flood' })
    })
    await button('The flood').waitFor()
  }
  await button('The lamp goes out. Nobody sees it.').click()
  await page.keyboard.press('Control+a')
  await compose(page, 'dengmie', '灯灭', renamed)
  // Added to what was composed before, this makes 灯灭了.
  await compose(page, 'le', '了')
  await button('The storm calms down.').click()
  await page.keyboard.press('Control+a')
  await compose(page, 'chaotui', '潮退')

  // As from another window: no click takes the caret out of its field.
  await program.ask((api) => void api.authLogOut())
  // A question that fails while the page is leaving becomes a string, which is not null, so the
  // poll simply goes on.
  await expect.poll(() => program.ask((api) => api.authGetSession()).catch(String)).toBeNull()
  await program.signIn('lin')
  // 潮退 was still in its open field at the end, so signing out must have saved it.
  expect(await summaries()).toEqual(['灯灭了', '潮退'])
})
