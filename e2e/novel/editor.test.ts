/*
 * Types, pastes, undoes and searches in the chapter editor of a running program, and compares the
 * paragraphs on the page with the expected ones. The tests share one novel and depend on their
 * order, since several start from the text, chapter or window that an earlier one left behind.
 * Some stop or kill the main process to see what becomes of words that were on their way. The last
 * one counts rows in the database to show that reading leaves no trace.
 */
import Database from 'better-sqlite3'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compose } from '../input-method.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
    for (const title of ['输入', '命令', '断电', '两窗', '翻阅', '撤销', '改名'])
      await api.createChapter({ projectId, title })
  })
  await program.page.reload()
})
afterAll(() => computer.dispose())

/**
 * The default is evaluated at each call, so these helpers follow the program variable when a test
 * replaces it after a kill.
 */
const prose = (page = program.page) => page.getByRole('textbox', { name: 'Chapter prose' })
const paragraphs = (page = program.page) => prose(page).getByRole('paragraph').allTextContents()

/** Opens a chapter as an author does, and waits for its caret. */
async function open(title: string, page = program.page) {
  // Anchored only at the end, because the button's name may have more in front of the title.
  const row = page.getByRole('button', { name: new RegExp(`${title}$`) })
  // Depending on where the last test left the page, it shows the chapter's row or only the link to
  // the novel; waiting for either one keeps the check below from running on a page that is still
  // empty.
  await row
    .or(page.getByRole('link', { name: '潮汐' }))
    .first()
    .waitFor()
  if (!(await row.isVisible())) await openWritingRoom(page, '潮汐')
  await row.click()
  await page.getByRole('heading', { name: title }).waitFor()
  await expect.poll(() => prose(page).getAttribute('contenteditable')).toBe('true')
}

test('Chinese is written through an input method, and taken back one composition at a time', async () => {
  await open('输入')
  const { keyboard } = program.page
  await compose(program.page, 'yese', '夜色')
  await compose(program.page, 'jianshen', '渐深')
  await keyboard.type('。')
  await expect.poll(paragraphs).toEqual(['夜色渐深。'])
  // Each undo takes back one step: first the full stop, then 渐深, then 夜色.
  for (const left of ['夜色渐深', '夜色', '']) {
    await keyboard.press('Control+z')
    await expect.poll(paragraphs).toEqual([left])
  }
  // One redo brings back 夜色 alone, which becomes the first paragraph once Enter is pressed.
  await keyboard.press('Control+Shift+z')
  await keyboard.press('Enter')
  await compose(program.page, 'chao', '潮')
  await expect.poll(paragraphs).toEqual(['夜色', '潮'])
})

test('an undo in the middle of a composition leaves the letters, and what is typed next, where they are', async () => {
  await open('输入')
  const { keyboard } = program.page
  // The two paragraphs of the test before are selected, so the composition replaces them. If the
  // undo inside it took effect, they would turn up again in the result.
  await keyboard.press('Control+a')
  await compose(program.page, 'chao', '潮', () => keyboard.press('Control+z'))
  await keyboard.type('水退去。')
  await compose(program.page, 'ye', '夜')
  await keyboard.type('深了。')
  await expect.poll(paragraphs).toEqual(['潮水退去。夜深了。'])
})

test('a deleted page can be taken back after a look at another chapter', async () => {
  await open('撤销')
  const { keyboard } = program.page
  await keyboard.type('潮水退去。')
  await keyboard.press('Enter')
  await keyboard.type('夜色渐深。')
  await keyboard.press('Control+a')
  await keyboard.press('Delete')
  await expect.poll(paragraphs).toEqual([''])
  // Two changes of chapter lie between the deletion and its undo, so the history has to outlast
  // the closing of the chapter.
  await open('输入')
  await open('撤销')
  await keyboard.press('Control+z')
  await expect.poll(paragraphs).toEqual(['潮水退去。', '夜色渐深。'])
  await keyboard.press('Control+Shift+z')
  await expect.poll(paragraphs).toEqual([''])
})

test('a name is found and replaced in all of a chapter, and one undo brings it back', async () => {
  await open('改名')
  const { page } = program
  const { keyboard } = page
  // The name stands twice in each of 300 lines, which makes the 600 matches below.
  const lines = Array.from({ length: 300 }, (_, line) => `沈渡数到${line}。沈渡停下。`)
  // The text arrives in a single paste event, and each line of it has to become a paragraph of its
  // own.
  await prose().evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, lines.join('\n'))
  await expect.poll(async () => (await paragraphs()).length).toBe(300)
  await keyboard.press('Control+Home')
  await keyboard.press('Control+f')
  await keyboard.insertText('沈渡')
  const status = () => page.getByRole('search').getByRole('status').textContent()
  await expect.poll(status).toBe('1 / 600')
  // Far from the window nothing is marked, or each key would take longer.
  const countMarks = () => page.evaluate(() => CSS.highlights.get('quillvane-found')?.size ?? 0)
  await expect.poll(countMarks).toBeGreaterThan(10)
  expect(await countMarks()).toBeLessThan(200)

  await keyboard.press('Shift+Enter')
  await expect.poll(status).toBe('600 / 600')
  const name = page.getByRole('textbox', { name: 'Replace with' })
  await name.fill('许伯')
  await name.press('Enter')
  // Only the current match is replaced, so the first name in the same line stays.
  await expect.poll(async () => (await paragraphs()).at(-1)).toBe('沈渡数到299。许伯停下。')
  await page.getByRole('button', { name: 'Replace all' }).click()
  // One of the 600 was replaced by itself before, which leaves 599.
  await expect.poll(status).toBe('599 replaced')
  expect((await paragraphs()).join('')).not.toContain('沈渡')
  // This takes back the 599 together but not the single replacement before them, so the last line
  // is again half replaced.
  await keyboard.press('Control+z')
  await expect.poll(async () => (await paragraphs()).at(-1)).toBe('沈渡数到299。许伯停下。')
  await keyboard.press('Escape')
  await expect.poll(() => prose().evaluate((element) => element === document.activeElement)).toBe(true)
})

test('whoever looks for a word in a hurry goes on writing over all of it', async () => {
  await open('改名')
  const { keyboard } = program.page
  await keyboard.press('Control+a')
  await keyboard.type('The lamp. The tide.')
  await keyboard.press('Control+f')
  await program.page.getByRole('search').waitFor()
  // These keys go to the search field, not to the prose. After Escape the match is still selected,
  // so the next word typed takes the place of tide.
  await keyboard.type('tide')
  await keyboard.press('Enter')
  await keyboard.press('Escape')
  await keyboard.type('ebb')
  await expect.poll(paragraphs).toEqual(['The lamp. The ebb.'])
})

test('what is typed before a chapter is there is in it, in order, whatever holds the program up', async () => {
  const { page } = program
  const { keyboard } = page
  await page.getByRole('button', { name: 'New chapter' }).first().click()
  await page.getByRole('textbox', { name: 'Chapter title' }).fill('早到')
  // A stopped main process answers nothing, while the page goes on taking keys. The chapter
  // therefore cannot open before SIGCONT, and the second line is typed partly before and partly
  // after it.
  process.kill(program.mainPid, 'SIGSTOP')
  await keyboard.press('Enter')
  await keyboard.type('The first line.')
  await keyboard.press('Enter')
  await keyboard.type('The second')
  process.kill(program.mainPid, 'SIGCONT')
  await keyboard.type(' line, typed while it opens.', { delay: 5 })
  await page.getByRole('heading', { name: '早到' }).waitFor()
  await expect.poll(paragraphs).toEqual(['The first line.', 'The second line, typed while it opens.'])

  await open('输入')
  const devtools = await page.context().newCDPSession(page)
  // Sets the letters of a composition without finishing it, so that the chapter can arrive while
  // it is open. It hides the imported helper of the same name within this test.
  const compose = (text: string) =>
    devtools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  process.kill(program.mainPid, 'SIGSTOP')
  // The open helper would not do here, as it waits for a prose that can be edited, and that cannot
  // come while the main process is stopped.
  await page.getByRole('button', { name: /早到$/ }).click()
  await keyboard.type('终于')
  await compose('ye')
  await page.getByRole('status', { name: 'Loading…' }).waitFor()
  process.kill(program.mainPid, 'SIGCONT')
  // Both paragraphs have to appear while the composition of ye is still open; it is then carried
  // on to yese and ends as 夜色 behind them.
  await expect.poll(paragraphs).toHaveLength(2)
  await compose('yese')
  await devtools.send('Input.insertText', { text: '夜色' })
  await devtools.detach()
  await keyboard.type('。')
  await expect
    .poll(paragraphs)
    .toEqual(['The first line.', 'The second line, typed while it opens.终于夜色。'])
})

test('what is typed before a chapter is there waits for it, also when its author has left and the program has ended', async () => {
  const { page } = program
  const chapter = (title: string) => page.getByRole('button', { name: new RegExp(`${title}$`) })
  await open('输入')
  process.kill(program.mainPid, 'SIGSTOP')
  // Each round types into a chapter that has not opened yet and leaves it at once. The words of
  // both rounds have to be kept, in the order in which they were typed.
  for (const words of ['Not yet there.', 'Nor now.']) {
    await chapter('早到').click()
    await page.keyboard.type(words)
    await chapter('输入').click()
  }
  process.kill(program.mainPid, 'SIGCONT')
  await expect.poll(paragraphs).not.toContain('The first line.')
  // The reload drops whatever the page held only in its memory, so words that were kept nowhere
  // else would be gone.
  await page.reload()
  await chapter('早到').waitFor()
  await open('早到')
  await expect.poll(async () => (await paragraphs()).join('')).toContain('Not yet there.Nor now.')
})

test('a look at the commands leaves the caret in its place', async () => {
  await open('命令')
  const { keyboard } = program.page
  await keyboard.type('夜')
  await keyboard.press('Enter')
  await keyboard.type('潮')
  await keyboard.press('Control+k')
  await program.page.getByRole('dialog').waitFor()
  await keyboard.press('Escape')
  await program.page.getByRole('dialog').waitFor({ state: 'hidden' })
  await keyboard.press('Escape') // once more than needed
  await keyboard.type('声')
  await expect.poll(paragraphs).toEqual(['夜', '潮声'])
})

test('the caret is where it was moved last, also for who leaves the prose at once and comes back', async () => {
  await open('命令')
  await prose().evaluate((text) => {
    // The caret moves to the start of the first text, and the focus goes away and back within the
    // same script. The browser reports a changed selection only later, so the editor cannot count
    // on having heard of the move. With 深 typed there, 夜 becomes 深夜.
    getSelection()!.collapse(document.createTreeWalker(text, NodeFilter.SHOW_TEXT).nextNode(), 0)
    document.querySelector('button')!.focus()
    text.focus()
  })
  await program.page.keyboard.type('深')
  await expect.poll(paragraphs).toEqual(['深夜', '潮声'])
})

test("the keys for a text's look are free for the program's commands", async () => {
  await open('输入')
  // A listener on the window runs after those on the elements inside it, so it sees whether one of
  // them has already claimed the key.
  await program.page.evaluate(() => {
    addEventListener('keydown', ({ key, defaultPrevented }) => {
      if (key === 'b') document.body.dataset.isKeyFree = String(!defaultPrevented)
    })
  })
  await program.page.keyboard.press('Control+b')
  await expect.poll(() => program.page.locator('body').getAttribute('data-is-key-free')).toBe('true')
  await program.page.keyboard.type('夜')
  expect(await prose().locator('em, strong').count()).toBe(0)
})

test('every word that was called saved is there after the program was killed, once', async () => {
  await open('断电')
  const { keyboard, mouse } = program.page
  // Past the end of the prose lies the footer, which says what is saved.
  await prose().hover()
  await mouse.wheel(0, 400)
  // Matches the footer both before the first save and after one.
  await program.page.getByText(/saved (yet|\d)/i).waitFor()

  // A pause after each sentence, or a slow disk is never done before the next key.
  const sentences = Array.from({ length: 100 }, (_, index) => `Sentence ${index} of many. `)
  let saved = ''
  const typing = (async () => {
    for (const sentence of sentences) {
      await keyboard.type(sentence, { delay: 20 })
      await program.page.getByText(/^Saved \d/).waitFor()
      // Read after the footer has named a time, so this is the least that must be there after the
      // kill.
      saved = (await prose().textContent()) ?? ''
    }
  })().catch(() => {})
  // The first ten sentences have 20 characters each, so five of them make 100 and the sixth gets
  // past it.
  await expect.poll(() => saved.length, { timeout: 120_000 }).toBeGreaterThan(100)
  await program.kill()
  await typing

  program = await computer.startWithWindows()
  await open('断电')
  const [text = ''] = await paragraphs()
  // The text may hold more than was noted, because typing went on until the kill, but it has to be
  // an unbroken beginning of the sentences. A gap or a doubled sentence fails here, and a lost one
  // that was noted fails in the next line.
  expect(sentences.join('').startsWith(text)).toBe(true)
  expect(text.startsWith(saved)).toBe(true)
})

test('one chapter in two windows is one text, with the words of both', async () => {
  await open('两窗')
  await program.page.keyboard.type('潮水。')
  const other = await program.openWindow()
  await open('两窗', other)
  await expect.poll(() => paragraphs(other)).toEqual(['潮水。'])

  const write = async (page: Page, text: string) => {
    await page.keyboard.press('Control+End')
    await page.keyboard.press('Enter')
    await page.keyboard.type(text, { delay: 5 })
  }
  // Both windows type at the same time, so their keys may alternate, yet each sentence has to stay
  // whole in its own paragraph.
  await Promise.all([write(program.page, 'The first window.'), write(other, 'The second window.')])
  // Each window leaves the chapter and opens it again, so the comparison is made on a chapter that
  // has been loaded anew.
  for (const page of program.windows) {
    await open('输入', page)
    await open('两窗', page)
  }
  await expect.poll(async () => (await paragraphs()).length).toBe(3)
  const text = await paragraphs()
  // Which window's paragraph comes first is left open, hence the sorting; the next line asks that
  // both windows show the same order.
  expect(text.toSorted()).toEqual(['The first window.', 'The second window.', '潮水。'])
  expect(await paragraphs(other)).toEqual(text)
})

test('what was written in another window comes once a composition is done, and tears none', async () => {
  const { page } = program
  // The second window is the one that the test before opened and left open.
  const other = program.windows.find((window) => window !== page)!
  await open('翻阅')
  await page.keyboard.type('夜深。')
  await open('输入', other)
  await open('翻阅', other)
  // With everything selected in the other window, its typing replaces 夜深。 while 灯塔 is still being
  // composed here.
  await other.keyboard.press('Control+a')
  await compose(page, 'dengta', '灯塔', async () => {
    await other.keyboard.type('潮水退去。')
    // What is saved is told at once, and whoever looks for a character takes a moment.
    await page.waitForTimeout(300)
    await page.evaluate(() => dispatchEvent(new Event('focus')))
    await page.waitForTimeout(300)
  })
  // Both edits meet at the same place, so either order is right, but neither text may be split and
  // the old sentence must be gone.
  await expect.poll(async () => (await paragraphs()).join('')).toMatch(/^(潮水退去。灯塔|灯塔潮水退去。)$/)
})

test('looking at a chapter writes nothing in it', async () => {
  // A connection of its own, for reading only, counts the journal while the program is running.
  const database = new Database(computer.databasePath, { readonly: true })
  const rows = () => database.prepare('SELECT count(*) FROM chapter_yjs_journal').pluck().get()
  await open('翻阅')
  const before = rows()
  for (let time = 0; time < 5; time++) {
    await open('输入')
    await program.page.keyboard.press('ArrowRight')
    await open('翻阅')
    await program.page.keyboard.press('ArrowRight')
  }
  expect(rows()).toBe(before)
  database.close()
})
