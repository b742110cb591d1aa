/*
 * Drives one running program through three tests that share its profile and must run in this
 * order. Novels and chapters are deleted, read in the trash, restored or purged, and at last a
 * chapter goes back to an earlier revision. Fixtures and final checks mostly go through
 * `program.ask`, which calls the page's API, while the restores go through the interface. The
 * second test needs Peeling Neon from the first, and the third needs the shelf that the second
 * leaves empty, as it takes the first listed project for the sample.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
})
afterAll(() => computer.dispose())

/**
 * A string has to be the whole accessible name, so "Restore" does not also match "Restore this
 * revision". A regular expression sets its own bounds: /Second Boat$/ lets something stand before
 * the title.
 */
const button = (name: string | RegExp) =>
  program.page.getByRole('button', { name, exact: typeof name === 'string' })
const goTo = (name: string) => program.page.getByRole('link', { name, exact: true }).click()

test('a deleted chapter can be read, and comes back once its novel has', async () => {
  const { page } = program
  const tides = await program.ask(async (api) => {
    const tides = await api.createProject({ title: 'Letters from the Tideline', language: 'en-US' })
    await api.createProject({ title: 'Peeling Neon', language: 'en-US' })
    await api.createChapter({ projectId: tides.id, title: 'The lamp' })
    await api.createChapter({ projectId: tides.id, title: 'Second Boat' })
    return tides.id
  })
  await page.reload()
  await openWritingRoom(page, 'Letters from the Tideline')
  await button(/Second Boat$/).click()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  // The text box can be found before it can be edited, and keys pressed too early would be lost.
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  await prose.click()
  await page.keyboard.type('The second boat was not on any timetable.')
  await page.keyboard.press('Enter')
  await page.keyboard.type('“Then who paints it?” said Wren.')
  await button(/Second Boat$/).hover()
  await button('Actions for “Second Boat”').click()
  await page.getByRole('menuitem', { name: 'Delete chapter' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete chapter' }).click()
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  // The callback reaches the page as source text, so it cannot close over `tides`; the id has to
  // travel as the argument.
  await program.ask((api, id) => api.deleteProject({ id: id! }), tides)

  await button('Bookshelf').click()
  await goTo('Trash')
  await button('Second Boat').click()
  await page.getByText('Then who paints it').waitFor()
  const rows = page.getByRole('listitem')
  await rows.filter({ hasText: 'Letters from the Tideline' }).first().hover()
  await rows
    .filter({ hasText: 'Letters from the Tideline' })
    .first()
    .getByRole('button', { name: 'Restore' })
    .click()
  await page.getByText('“Letters from the Tideline” has been restored.').waitFor()
  // The novel has to be back before its chapter is restored. This button is the one in the
  // article, beside the text that is being read.
  await page.getByRole('article').getByRole('button', { name: 'Restore' }).click()
  await page.getByText('“Second Boat” has been restored.').waitFor()
})

test('a novel is deleted forever only after a question, and the trash is emptied', async () => {
  const { page } = program
  await program.ask(async (api) => {
    // Both novels of the first test are on the shelf here, since Letters from the Tideline was
    // restored. With both in the trash, one is left for "Delete all" after Peeling Neon is purged.
    for (const { id } of await api.listProjects()) await api.deleteProject({ id })
  })
  await goTo('Home')
  await goTo('Trash')
  // `hasText` matches any list item that contains the title, so there may be several. Hover and
  // click throw on an ambiguous locator, hence `last`.
  const row = (title: string) => page.getByRole('listitem').filter({ hasText: title }).last()
  const purge = async (answer: string) => {
    await row('Peeling Neon').hover()
    await row('Peeling Neon').getByRole('button', { name: 'Delete forever' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
  }
  // If Cancel deleted the novel after all, the next call would find no row to hover and time out.
  await purge('Cancel')
  await purge('Delete forever')
  await expect.poll(() => page.getByText('Peeling Neon').count()).toBe(0)
  await button('Delete all').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete all' }).click()
  await page.getByText('The trash is empty.').waitFor()
  expect(await program.ask((api) => api.listDeletedProjects())).toEqual([])
})

test('the words typed a second before a restore stand in the copy that it takes', async () => {
  const { page } = program
  await goTo('Home')
  await button('See a sample novel').click()
  await button('Create').click()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  // Keeps the chapter as it was before any typing; the restored content is compared with it at the
  // end.
  const first = await program.ask(async (api) => {
    const [sample] = await api.listProjects()
    // The one that opens with the novel.
    const { currentChapter } = await api.getWritingWorkspaceSnapshot({ projectId: sample!.id })
    return api.getChapter({ id: currentChapter!.id })
  })
  await prose.click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('It rained.')

  await button('Revisions').click()
  await page.getByRole('listitem').filter({ hasText: 'First version' }).hover()
  await button('Compare').click()
  await page.locator('ins', { hasText: 'It rained.' }).waitFor()
  await button('Close').click()
  await prose.click()
  await page.keyboard.press('Control+End')
  // Nothing waits for a save between this sentence and the restore, so the restore itself has to
  // take the latest words along.
  await page.keyboard.type(' Then it stopped.')
  await page.keyboard.press('Control+Shift+h')
  await button('Restore this revision').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await expect.poll(() => prose.innerText()).not.toContain('It rained.')
  const restored = await program.ask((api, id) => api.getChapter({ id: id! }), first!.id)
  expect(restored?.content).toBe(first?.content)
  // The first revision listed has to be the copy of what the restore replaced: "It rained." and "
  // Then it stopped." in one text.
  const [copy] = await program.ask((api, id) => api.listChapterRevisions({ chapterId: id! }), first!.id)
  expect(copy).toMatchObject({ source: 'restore', plainText: 'It rained. Then it stopped.' })
})
