/*
 * Checks that the note to a chapter's readers survives what interrupts its writing: a killed
 * program, and the deletion of its chapter from another window. Both tests use the same novel, and
 * the second needs the note that the first leaves open.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createChapter({ projectId, title: 'The lamp' })
    await api.createChapter({ projectId, title: 'After the ebb' })
  })
  await program.page.reload()
  await openWritingRoom(program.page)
})
afterAll(() => computer.dispose())

const note = (page: Page) => page.getByRole('textbox', { name: 'Author’s note' })
async function openNote(page: Page, chapter: string) {
  await page.getByRole('heading', { name: chapter }).waitFor()
  await page.getByRole('button', { name: 'Chapter notes' }).click()
  // The field can be there while it is still read-only; typing has to wait until that attribute is
  // gone.
  await expect.poll(() => note(page).getAttribute('readonly')).toBeNull()
}

test('a note to readers outlives a crash in the middle of it, and is exported', async () => {
  await openNote(program.page, 'The lamp')
  await note(program.page).click()
  await program.page.keyboard.type('Thank you for waiting.')
  // Nothing has closed or left the field before, so the words must have been kept while they were
  // typed.
  await program.kill()

  program = await computer.startWithWindows()
  await openWritingRoom(program.page)
  await program.page.getByRole('heading', { name: 'The lamp' }).waitFor()
  const preview = () =>
    program.ask(async (api) => {
      const projectId = (await api.listProjects())[0]!.id
      const options = { includeAuthorNotes: true }
      return (await api.previewNovelExport({ projectId, format: 'txt', options })).text
    })
  // The notes are still closed in the new window, so the text has to come back without their being
  // opened.
  await expect.poll(preview).toContain('Thank you for waiting.')
  await openNote(program.page, 'The lamp')
  expect(await note(program.page).inputValue()).toBe('Thank you for waiting.')
})

test('a note whose chapter is deleted meanwhile can be copied, and keeps nobody from signing out', async () => {
  const { page } = program
  const other = await program.openWindow()
  await note(page).fill('Good night, all')
  // Not awaited, so that the loop below types while the chapter is being deleted. Typing yields
  // undefined and the loop goes on; the final true ends it.
  const isDeleted = other.evaluate(`quillVane.listProjects()
    .then(([{ id: projectId }]) => quillVane.listChapters({ projectId }))
    .then(([{ id }]) => quillVane.deleteChapter({ id }))
    .then(() => true)`)
  // In a pause the note would be saved, and go with its chapter.
  while (!(await Promise.race([isDeleted, page.keyboard.type('!')])));
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /After the ebb$/ }).click()
  await page.getByText(/Its text is still here: “Good night, all/).waitFor()
  // The page goes with its account, and its answer with it.
  await program.ask((api) => api.authLogOut()).catch(() => {})
  // While the page is leaving, the question itself can fail. The word stands for that, so that the
  // poll goes on until the answer is null.
  const session = () => program.ask((api) => api.authGetSession()).catch(() => 'leaving')
  await expect.poll(session).toBeNull()
})
