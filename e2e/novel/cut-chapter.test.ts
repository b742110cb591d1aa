/*
 * Imports a manuscript of one short chapter, empties it and checks that the count of words written
 * shows no negative number. Then it restarts the program and looks for the lost sentence in the
 * prose and in the chapter's revisions. The program variable is replaced at the restart, so the
 * page has to be taken from it anew.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

async function openProse(page: Page) {
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  await prose.click()
  return prose
}

test('whoever cuts an old chapter is not told of fewer than no words today, and has it back the next morning', async () => {
  const { page } = program
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Import manuscript').click()
  const dialog = page.getByRole('dialog', { name: 'Import manuscript' })
  const file = { name: 'Tides.txt', mimeType: 'text/plain', buffer: Buffer.from('The lamp went out.') }
  await dialog.locator('input[type=file]').setInputFiles(file)
  await dialog.getByRole('button', { name: 'Import' }).click()
  await button('Writing').click()
  await openProse(page)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  await button('Novel').click()
  // Reloading before the deletion has been counted would test the old number.
  await page.getByText('1 chapter · 0 words').waitFor()
  await page.reload()
  // Both the hyphen and the minus sign are ruled out before a digit, so -4 fails in either
  // spelling.
  expect(await page.getByRole('region', { name: 'Words written' }).innerText()).not.toMatch(/[-−]\d/)

  await program.quit()
  program = await computer.start()
  await openWritingRoom(program.page)
  const prose = await openProse(program.page)
  await program.page.keyboard.press('Control+z')
  const revisions = await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    const [chapter] = await api.listChapters({ projectId: novel!.id })
    return (await api.listChapterRevisions({ chapterId: chapter!.id })).map(({ plainText }) => plainText)
  })
  // One place is enough: the undo may have brought the sentence back, or a revision may hold it.
  expect([await prose.innerText(), ...revisions].join('\n')).toContain('The lamp went out.')
})
