/*
 * Takes a manuscript through the program's own dialogs: it is imported, renamed, joined, written
 * on, exported to Word and imported again. The chapters are read through the API before and after
 * that round trip, and both readings have to be equal. All steps are in one test and build on each
 * other.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeChapter } from '../assistant/written-chapter.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

/** Three short chapters in Chinese, saved as GB18030. */
const MANUSCRIPT =
  'tdrSu9XCILPpzOsNCg0KsKLS+MbFwfTPwsG91ru8prrN0ruz6czrw7u8xLXE0MWhow0KDQq12rb+1cIg1Oe3udLUx7ANCg0Ky8DIy7XE0MXSqrjP1NrU57e5x7DLzaGjDQoNCrXayP3VwiDw2L6xDQoNCsTHsOu49tTCo6y1usnPw7vT0MjLy8Chow0K'

const button = (name: string) => program.page.getByRole('button', { name, exact: true })

/** Opens the dialog on the home page and picks the file. */
async function startImport(path: string, chapterCount: number) {
  const { page } = program
  await button('Import manuscript').click()
  const dialog = page.getByRole('dialog', { name: 'Import manuscript' })
  await dialog.locator('input[type=file]').setInputFiles(path)
  await dialog.getByRole('combobox', { name: 'Language you write in' }).click()
  await page.getByRole('option', { name: '简体中文' }).click()
  await dialog.getByText(`${chapterCount} chapters found`).waitFor()
  return dialog
}

/** What the chapters of the novel that was made last hold. */
const readNovel = () =>
  program.ask(async (api) => {
    // The newest novel comes first, so after the second import this reads the new one and not the
    // one it was exported from.
    const [novel] = (await api.listProjects()).sort((one, other) => other.createdAt - one.createdAt)
    const chapters = await api.listChapters({ projectId: novel!.id })
    const details = await Promise.all(chapters.map(({ id }) => api.getChapter({ id })))
    // Runs of line breaks count as one, so blank lines make no difference to the comparison.
    return details.map((chapter) => [chapter?.title, chapter?.plainText.split(/\n+/)])
  })

const prose = () => program.page.getByRole('textbox', { name: 'Chapter prose' })

test('an old manuscript becomes a novel, is written on, and comes back from its own Word file', async () => {
  const { page } = program
  const manuscript = join(computer.folder, '潮间带来信.txt')
  // Written as raw bytes, because the program has to recognise the encoding by itself.
  writeFileSync(manuscript, Buffer.from(MANUSCRIPT, 'base64'))
  const dialog = await startImport(manuscript, 3)
  await dialog.getByText('Read as GB18030').waitFor()
  await dialog.getByRole('textbox', { name: 'Title of chapter 1' }).fill('阿银婆的抽屉')
  await dialog.getByRole('textbox', { name: 'Title of chapter 3' }).hover()
  // The last box belongs to chapter 3, which goes into chapter 2. Two chapters are left, and the
  // heading 第三章 鹭颈 stays as a paragraph of the second.
  await dialog.getByRole('checkbox', { name: 'Join to previous' }).last().check()
  await dialog.getByRole('button', { name: 'Import' }).click()
  await button('Writing').click()
  // It opens where its author may want to go on, which is its end.
  await page.getByText('阿银婆的抽屉', { exact: true }).click()
  await prose().getByText('阿银婆留下两只鸡').waitFor()
  await expect.poll(() => prose().getAttribute('contenteditable')).toBe('true')
  await prose().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('还有一把钥匙。')

  await button('More actions').click()
  await page.getByRole('menuitem', { name: 'Export the novel' }).click()
  const exporting = page.getByRole('dialog', { name: 'Export' })
  await exporting.getByRole('radio', { name: 'Editor' }).click()
  await exporting.getByRole('checkbox', { name: 'Title page' }).uncheck()
  // The sentence that was just typed has to show in the export dialog before the export begins.
  await exporting.getByText('还有一把钥匙。').waitFor()
  await exporting.getByRole('button', { name: 'Export' }).click()
  const path = join(computer.folder, '潮.docx')
  await page.getByRole('textbox', { name: 'Name' }).fill(path)
  // Another window may write on while this one asks where to.
  const last = await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    return (await api.listChapters({ projectId: novel!.id })).at(-1)!.id
  })
  // Written while the save dialog is still open. The sentence has to be in the file all the same,
  // or the comparison at the end fails.
  await writeChapter(program, last, '信还没有送完。')
  await button('Save').click()
  await exporting.getByText(`2 chapters exported to ${path}`).waitFor()
  await exporting.getByRole('button', { name: 'Close' }).last().click()
  const written = await readNovel()
  // The first chapter has its new title and the typed sentence at its end; the second begins with
  // the late sentence and goes on with the joined chapter.
  expect(written).toEqual([
    ['阿银婆的抽屉', ['阿银婆留下两只鸡和一抽屉没寄的信。还有一把钥匙。']],
    [
      '第二章 早饭以前',
      ['信还没有送完。', '死人的信要赶在早饭前送。', '第三章 鹭颈', '那半个月，岛上没有人死。'],
    ],
  ])

  await button('Bookshelf').click()
  const again = await startImport(path, 2)
  await again.getByRole('button', { name: 'Import' }).click()
  // The dialog leaves the page when the import is done; reading earlier could still find the first
  // novel as the newest.
  await again.waitFor({ state: 'detached' })
  // Titles, paragraphs and their order have to come through the Word file unchanged, including
  // both sentences that were added after the first import.
  expect(await readNovel()).toEqual(written)
})
