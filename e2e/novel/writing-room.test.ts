/*
 * Takes one novel through the writing room in a long chain of tests that share a program and a
 * profile: planning, writing, restarting, deleting, restoring, and working in a second window.
 * Order matters, because each test begins with the chapters, the text and the open page that the
 * ones before have left. Small helpers find things by role and name, and mostly the interface is
 * driven as an author would; `program.ask` and one direct change to the database bring about what
 * happens elsewhere.
 */
import Database from 'better-sqlite3'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { QuillVaneApi } from '../../bridge/api.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  // Started this way because two of the tests call `openWindow`, which works only after
  // `startWithWindows`.
  program = await computer.startWithWindows()
  await program.ask((api) => api.createProject({ title: 'Tides', language: 'en-US' }))
  await program.page.reload()
  await openNovel(program.page)
})
afterAll(() => computer.dispose())

async function openNovel(page: Page) {
  await openWritingRoom(page)
}
/**
 * The default page is looked up at each call, so the helper follows `program` when the restart
 * replaces it. Tests with a second window pass that page instead.
 */
const button = (name: string | RegExp, page = program.page) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })
const prose = (page = program.page) => page.getByRole('textbox', { name: 'Chapter prose' })
const shown = (title: string, page = program.page) => page.getByRole('heading', { name: title }).waitFor()

/** With a second click that comes only when the first has led somewhere. */
async function doubleClick(target: Locator, isThere: () => Promise<unknown>) {
  await target.click()
  await isThere()
  // The mouse presses where it already is, without looking for `target` again. Whatever has
  // appeared there gets the second press, and `clickCount: 2` makes it count as the second half of
  // a double click.
  await program.page.mouse.down({ clickCount: 2 })
  await program.page.mouse.up({ clickCount: 2 })
}

/**
 * The dialog has to be open already; `kind` picks its field by label, such as "Volume title". It
 * serves for renaming as well. Waiting until the dialog has gone keeps the next keys from landing
 * in it.
 */
async function plan(kind: 'Chapter' | 'Volume', title: string) {
  await program.page.getByRole('textbox', { name: `${kind} title` }).fill(title)
  await program.page.keyboard.press('Enter')
  await program.page.getByRole('dialog').waitFor({ state: 'detached' })
}

/**
 * The title becomes part of a regular expression, so it has to be free of special characters. This
 * returns right after the confirming click, and callers wait for the effect themselves.
 */
async function deleteChapter(title: string) {
  await button(new RegExp(`${title}$`)).hover()
  await button(`Actions for “${title}”`).click()
  await program.page.getByRole('menuitem', { name: 'Delete chapter' }).click()
  await program.page.getByRole('alertdialog').getByRole('button', { name: 'Delete chapter' }).click()
}

test('an author plans, writes, and goes on where they stopped after a restart', async () => {
  const title = program.page.getByRole('textbox', { name: 'Chapter title' })
  await doubleClick(button('Write the first chapter'), () => title.waitFor())
  // The second press falls on whatever the dialog shows at that place, and must not take the
  // keyboard from the title field.
  await expect.poll(() => title.evaluate((element) => element === document.activeElement)).toBe(true)
  await plan('Chapter', 'The lamp')
  await button('New volume').click()
  await plan('Volume', 'Homeward')
  await program.page.keyboard.press('Control+n')
  await plan('Chapter', 'After the ebb')
  await shown('After the ebb')
  // The test itself has made only Homeward; a Volume One is expected beside it all the same.
  await button(/^Volume One/).waitFor()

  const { keyboard } = program.page
  await expect.poll(() => prose().getAttribute('contenteditable')).toBe('true')
  for (const line of ['First.', 'Second.', 'Third.']) {
    await keyboard.type(line)
    // No Enter after the last line, or a fourth, empty paragraph would break the comparison below.
    if (line !== 'Third.') await keyboard.press('Enter')
  }
  // Moves the caret into the second paragraph. This is the place that has to outlast the restart:
  // " Here." is later expected right behind "Second.", not at the end of the text.
  await keyboard.press('ArrowUp')
  // What has the keyboard goes away, and the prose takes it.
  for (const hidden of [button('Bookshelf'), program.page.getByRole('searchbox')]) {
    await hidden.focus()
    await keyboard.press('Control+\\')
    await expect.poll(() => button('New chapter').count()).toBe(0)
    await expect.poll(() => button('Bookshelf').count()).toBe(0)
    await expect.poll(() => prose().evaluate((element) => element === document.activeElement)).toBe(true)
    // Shows the lists again, so that the next round finds its element to focus.
    await keyboard.press('Control+\\')
    await button('Bookshelf').waitFor()
  }
  await keyboard.press('Control+\\')

  await program.quit()
  // The same computer means the same profile folder, so the new program finds what the old one
  // saved. The variable is replaced because the old page has ended with its program.
  program = await computer.startWithWindows()
  await openNovel(program.page)
  await shown('After the ebb')
  await expect.poll(() => prose().textContent()).toBe('First.Second.Third.')
  await program.page.keyboard.type(' Here.')
  await expect
    .poll(() => prose().getByRole('paragraph').allTextContents())
    .toEqual(['First.', 'Second. Here.', 'Third.'])
})

test('no face of the prose stands twice in a row, or the browser would leave out Chinese characters', async () => {
  const faces = await prose().evaluate((element) => getComputedStyle(element).fontFamily.split(', '))
  // With a single face the next check would pass without having compared anything.
  expect(faces.length).toBeGreaterThan(1)
  // Each face is compared with the one before it. At index 0 that is undefined, so the first is
  // not taken for a repeat.
  expect(faces.filter((face, index) => face === faces[index - 1])).toEqual([])
})

test('the line that is written stays in sight above the footer, which counts its words at once', async () => {
  const { page } = program
  await page.keyboard.press('Control+End')
  const footer = page.getByText(/^\d+ today$/)
  for (let line = 0; line < 40; line++) await page.keyboard.press('Enter')
  await prose().hover()
  await expect
    .poll(async () => {
      // Each attempt scrolls further, because the footer is in the page only near the end of the
      // chapter; scrolling back up removes it again below.
      await page.mouse.wheel(0, 1000)
      return await footer.count()
    })
    .toBe(1)
  await page.keyboard.press('Enter')
  await page.keyboard.type('Three more words')
  // The chapter held four words, "First. Second. Here. Third.", and three have just been typed: 4
  // + 3 = 7. The empty lines add nothing.
  await expect.poll(() => footer.textContent()).toBe('7 today')
  // The selection is a bare caret after typing, so the bottom of its rectangle is the lower edge
  // of the line being written. It has to end more than 20 pixels above the footer.
  const lineEnd = await page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().bottom)
  expect(lineEnd).toBeLessThan((await footer.boundingBox())!.y - 20)
  await page.mouse.wheel(0, -400)
  await footer.waitFor({ state: 'detached' })
})

test('whoever deletes another chapter writes on in their own', async () => {
  await program.page.keyboard.press('Control+n')
  await plan('Chapter', 'A wrong turn')
  // A new chapter opens as soon as it is made, so the author first has to go back to their own.
  await button(/After the ebb$/).click()
  await shown('After the ebb')
  await deleteChapter('A wrong turn')
  await button(/A wrong turn$/).waitFor({ state: 'detached' })
  await expect.poll(() => prose().evaluate((element) => element === document.activeElement)).toBe(true)
})

test('whoever renames the chapter that they are in writes on in it', async () => {
  await button(/After the ebb$/).hover()
  await button('Actions for “After the ebb”').click()
  await program.page.getByRole('menuitem', { name: 'Edit chapter' }).click()
  // The title stays as it was, because later tests look for the chapter by it. What counts is that
  // the keyboard returns from the dialog to the prose.
  await plan('Chapter', 'After the ebb')
  await expect.poll(() => prose().evaluate((element) => element === document.activeElement)).toBe(true)
})

test('a chapter that is deleted in one window can still be read and copied in the other', async () => {
  const other = await program.openWindow()
  await openNovel(other)
  // The second window must have loaded the text before the chapter is deleted, or it would have
  // nothing to keep.
  await expect.poll(() => prose(other).textContent()).toContain('Second. Here.')

  await deleteChapter('After the ebb')
  await shown('The lamp')

  await other.getByText(/deleted elsewhere/i).waitFor()
  await shown('After the ebb', other)
  // The text stays on the page but is closed to typing; selecting and copying must still work, as
  // the next steps show.
  expect(await prose(other).getAttribute('contenteditable')).toBe('false')
  await expect.poll(() => button(/After the ebb$/, other).count()).toBe(0)
  await prose(other).focus()
  await other.keyboard.press('Control+a')
  await other.keyboard.press('Control+c')
  const copied = await other.evaluate(() => navigator.clipboard.readText())
  expect(copied).toContain('Second. Here.')

  // As when it lives on elsewhere, and the cloud brings it back.
  const database = new Database(computer.databasePath, { timeout: 10_000 })
  // Puts the kept text back into the chapter's own row and clears both marks of its deletion, so
  // the chapter returns under its old id. The update reads from the recovery package, so the
  // package may be deleted only afterwards.
  database.exec(`
    UPDATE chapters SET deleted_at = NULL, yjs_purged_at = NULL, yjs_state = kept.yjs_state
      FROM chapter_recovery_packages AS kept WHERE kept.source_chapter_id = chapters.id AND kept.title = 'After the ebb';
    DELETE FROM chapter_recovery_packages WHERE title = 'After the ebb';
  `)
  database.close()
  await button('Restore', other).click()
  await other.getByText(/deleted elsewhere/i).waitFor({ state: 'detached' })
  await expect.poll(() => prose(other).getAttribute('contenteditable')).toBe('true')
  expect(await prose(other).textContent()).toContain('Second. Here.')

  // One that comes from the trash is another chapter, and its author is still at the same place.
  await prose(other).press('Control+End')
  await other.keyboard.type(' To be')
  // Polled until it answers true. While the stored text does not yet end in "To be" it deletes
  // nothing; the call that finds it saved also deletes the chapter, and `then` turns that result
  // into true. It runs in the page, so it may use only `api`.
  const deleteSaved = async (api: QuillVaneApi) => {
    const [novel] = await api.listProjects()
    const { id } = (await api.listChapters({ projectId: novel!.id })).find(
      ({ title }) => title === 'After the ebb',
    )!
    const isSaved = (await api.getChapter({ id }))?.plainText.endsWith('To be')
    return isSaved && api.deleteChapter({ id }).then(() => true)
  }
  await expect.poll(() => program.ask(deleteSaved)).toBe(true)
  await other.getByText(/deleted elsewhere/i).waitFor()
  await button('Restore', other).click()
  await expect.poll(() => prose(other).getAttribute('contenteditable')).toBe('true')
  // Typed without a click or a movement of the caret: the words join up as "To be continued." only
  // if the caret is still at the end in the chapter that came back.
  await other.keyboard.type(' continued.')
  await expect.poll(() => prose(other).textContent()).toMatch(/To be continued\.$/)
})

test('of a new character an open writing room reads what shows characters, and nothing else', async () => {
  const { page } = program
  await button('Chapter notes').click()
  await page.getByRole('combobox', { name: 'Point of view' }).waitFor()
  // From here on, messages sent through ports in this page are noted by channel and then passed on
  // as they were. Those without a string `message` pass unnoted. It is set up after the notes have
  // opened, so as to leave out what opening them asks for.
  await page.evaluate(`{
    window.asked = []
    const send = MessagePort.prototype.postMessage
    MessagePort.prototype.postMessage = function (data, ...more) {
      const { channel } = typeof data?.message === 'string' ? JSON.parse(data.message).rest : {}
      if (channel) asked.push(channel)
      return send.call(this, data, ...more)
    }
  }`)
  const other = await program.openWindow()
  // The character is made from the second window, whose ports are not recorded, so the request to
  // create Mei does not show up among those of the first.
  await other.evaluate(`(async () => {
    const [{ id: projectId }] = await quillVane.listProjects()
    await quillVane.createAsset({ projectId, type: 'character', name: 'Mei' })
  })()`)
  // Whom the chapter is linked to, through whose eyes it may be told, and which names to underline.
  const asked = async () => [...new Set(await page.evaluate<string[]>('asked'))].sort()
  // Repeats are dropped and the names sorted, so neither the number nor the order of the requests
  // matters, only that the set is exactly these three.
  await expect.poll(asked).toEqual(['assetList', 'assetNameList', 'chapterGetRelatedAssets'])
  await page.keyboard.press('Escape')
})

test('immersed in a chapter, its author sees the paper alone until they press Escape', async () => {
  const { page } = program
  const sidebar = page.getByRole('navigation', { name: 'Main navigation' })
  await page.getByRole('navigation', { name: 'Chapters' }).waitFor()
  // `isVisible` answers at once, so the line above first waits for the writing room to be there.
  expect(await sidebar.isVisible()).toBe(false)
  await prose().click()
  await page.keyboard.press('Control+Backslash')
  await button('Show sidebar').waitFor({ state: 'hidden' })
  expect(await page.getByRole('navigation').filter({ visible: true }).count()).toBe(0)
  // What lies over the page takes the key first.
  await page.keyboard.press('Control+k')
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The Escape that closed the dialog must not have ended the immersion as well; that is left to
  // the next one.
  expect(await page.getByRole('navigation').filter({ visible: true }).count()).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByRole('navigation', { name: 'Chapters' }).waitFor()
  await button('Show sidebar').click()
  await sidebar.waitFor()
  await page.reload()
  await sidebar.waitFor()
  // The shown sidebar has outlasted the reload. Hiding it again restores the state in which this
  // test found the room.
  await button('Hide sidebar').click()
})

test('in a narrow window the chapters open over the page, at the one that is written', async () => {
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    // Day 0 to Day 29 make a list long enough to need scrolling in a window 600 pixels high. Day
    // 29 is opened again in a later test.
    const titles = Array.from({ length: 30 }, (_, index) => `Day ${index}`)
    for (const title of titles) await api.createChapter({ projectId: novel!.id, title })
  })
  await program.page.keyboard.press('Control+n')
  await plan('Chapter', 'The last day')
  await program.page.setViewportSize({ width: 740, height: 600 })
  await button('Show chapters').click()
  const chapters = program.page.getByRole('dialog', { name: 'Chapters' })
  const isInSight = async (part: Locator) => {
    // Something that is not visible has no box and counts as out of sight. The 600 is the viewport
    // height set above, so the part must lie wholly inside it.
    const box = await part.boundingBox()
    return box !== null && box.y > 0 && box.y + box.height < 600
  }
  await expect.poll(() => isInSight(chapters.getByRole('button', { name: /The last day$/ }))).toBe(true)
  // The list has to scroll to the open chapter without pushing the search box out of the dialog.
  expect(await isInSight(chapters.getByRole('searchbox'))).toBe(true)

  // A chapter that is made there can be written in at once.
  await chapters.getByRole('button', { name: 'New chapter' }).click()
  await program.page.getByRole('textbox', { name: 'Chapter title' }).fill('The morning after')
  await program.page.keyboard.press('Enter')
  await shown('The morning after')
})

test('another scene begins at the caret, and the assistant is asked to go on with the chapter', async () => {
  const { page } = program
  // The open chapter is the empty one that the test before has made, which is why exactly three
  // paragraphs are expected below.
  await prose().click()
  await page.keyboard.type('It rains.')
  await page.keyboard.press('Control+Shift+8')
  await page.keyboard.type('It stops.')
  await expect
    .poll(() => prose().getByRole('paragraph').allTextContents())
    .toEqual(['It rains.', '* * *', 'It stops.'])
  await button('Continue with AI').click()
  await page.getByText('Go on writing this chapter.').waitFor()
  await page.keyboard.press('Control+i')
})

test('a dialog that a shortcut opens over a menu gives the keyboard back to its button', async () => {
  const more = button('More actions')
  await more.click()
  await program.page.getByRole('menu').waitFor()
  await program.page.keyboard.press('Control+n')
  await program.page.getByRole('textbox', { name: 'Chapter title' }).waitFor()
  await program.page.keyboard.press('Escape')
  await expect.poll(() => more.evaluate((element) => element === document.activeElement)).toBe(true)
})

test('a double click on a novel opens it where its author stopped', async () => {
  const { page } = program
  // Undoes the narrow viewport of the earlier test, in which the chapters were behind a button.
  await page.setViewportSize({ width: 1440, height: 860 })
  // Only the volume of the open chapter shows its own.
  await button(/^Homeward/).click()
  await button(/Day 29$/).click()
  await shown('Day 29')
  await button('Bookshelf').click()
  // The list of chapters comes where the cover was.
  const cover = page.getByRole('main').getByRole('listitem').filter({ hasText: 'Tides' })
  await doubleClick(cover, () => prose().waitFor())
  // Had the second press opened a chapter from the list that took the cover's place, another title
  // would stand here.
  await shown('Day 29')
})

test('whoever writes in a novel that was deleted elsewhere hears of it, and brings it back with their words', async () => {
  const { page } = program
  await prose().click()
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.deleteProject({ id: novel!.id })
  })
  await page.getByText('This novel is in the trash').waitFor()
  // Typed while the novel is still in the trash; these words must survive the restore and be
  // followed by those typed after it.
  await page.keyboard.type('In vain?')
  await button('Restore').click()
  await page.getByText('This novel is in the trash').waitFor({ state: 'detached' })
  await page.keyboard.type(' No.')
  await expect.poll(() => prose().textContent()).toContain('In vain? No.')
  await expect
    .poll(() =>
      program.ask(async (api) => {
        const [novel] = await api.listProjects()
        const chapters = await api.listChapters({ projectId: novel!.id })
        const texts = await Promise.all(chapters.map(({ id }) => api.getChapter({ id })))
        // The texts of the chapters are joined, so the check need not know which one was written
        // in; a chapter without an answer adds only an empty string.
        return texts.map((chapter) => chapter?.plainText).join()
      }),
    )
    .toContain('In vain? No.')
  // Reloads only after the words were found in storage, so what appears now has been read back and
  // is not left over from the page.
  await page.reload()
  await expect.poll(() => prose().textContent()).toContain('In vain? No.')
})
