/*
 * Checks the rewriting of a selected passage: a popover takes the wish, versions appear beside the
 * prose, and one of them replaces the passage or all are dismissed. The tests also follow what
 * ties versions to their passage when the author changes chapter, edits or deletes, and how
 * selected words become an asset. They share two chapters whose text each test takes over or
 * writes anew. From the middle of the second test on there is no model provider.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

const author = new Conversation()
const FIRST = '沈渡回到码头。'
const PASSAGE = '灯塔的光像一只迟疑的手。'

beforeAll(async () => {
  await author.begin()
  await author.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
    for (const title of ['退潮', '夜渡']) await api.createChapter({ projectId, title })
  })
  await author.page.reload()
  await openWritingRoom(author.page, '潮汐')
  await open('退潮')
  // Each line break starts a new paragraph, so the passage is the second of three, and the written
  // text is compared as such a list.
  await author.page.keyboard.type(`${FIRST}\n${PASSAGE}\n她蹲下去。`)
})
afterAll(() => author.end())

const prose = () => author.page.getByRole('textbox', { name: 'Chapter prose' })
const button = (name: string | RegExp) => author.page.getByRole('button', { name })
const popover = () => author.page.getByRole('group', { name: 'Rewrite the selected text' })
const versions = () => author.page.getByRole('region', { name: 'Rewritten versions' })
const written = () => prose().locator('p').allTextContents()

async function open(title: string) {
  await button(new RegExp(`${title}$`)).click()
  await author.page.getByRole('heading', { name: title }).waitFor()
  // The heading can show before the prose accepts keys, and the typing that follows open would be
  // lost.
  await author.page.locator('[data-chapter-prose][contenteditable=true]').waitFor()
  await prose().focus()
}

/** With the mouse, a whole paragraph. */
const select = (words: string) => prose().getByText(words).click({ clickCount: 3 })

/** Composes as an input method does, and confirms with Enter, which must not send anything. */
async function compose(letters: string, characters: string) {
  const devtools = await author.page.context().newCDPSession(author.page)
  await devtools.send('Input.imeSetComposition', {
    text: letters,
    selectionStart: letters.length,
    selectionEnd: letters.length,
  })
  // 229 is the key code that browsers report while an input method is handling a key, which lets
  // the page tell this Enter from the one that sends.
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  await devtools.send('Input.insertText', { text: characters })
  await devtools.detach()
}

test('of three versions one that is unfinished takes the place of the passage, and one undo brings that back', async () => {
  await select(PASSAGE)
  await popover().waitFor()
  // The popover opens without taking the focus, so that the author can go on typing in the prose.
  expect(await prose().evaluate((root) => root.contains(document.activeElement))).toBe(true)
  await popover().getByRole('button', { name: 'More options' }).click()
  await popover().getByRole('radio', { name: '3' }).click()
  expect(await accessibilityFaultsOf(author.page, '[data-rewrite]')).toEqual([])
  const slow = (text: string[]) => ({ text, pauseMs: 300 })
  // Two hundred further pieces keep each answer running until it is stopped, so the chosen version
  // is sure to be unfinished.
  const rest = Array.from({ length: 200 }, () => '。')
  author.answers = [
    slow(['灯光', '慢慢扫回来', ...rest]),
    slow(['光', '回来了', ...rest]),
    slow(['灯', '转过来', ...rest]),
  ]
  await popover().getByRole('textbox').click()
  await compose('qudiaobiyu', '去掉比喻')
  // The Enter inside the composition has sent nothing; the next one is the first that may.
  expect(author.server.requests).toHaveLength(0)
  await author.page.keyboard.press('Enter')
  await versions()
    .getByRole('radio', { name: /^Second/ })
    .click()
  // Which of the three answers becomes the second version is not fixed, so the words of any will
  // do.
  await expect.poll(() => versions().locator('p').first().textContent()).toMatch(/扫回来|回来了|转过来/)
  await versions().getByRole('button', { name: 'Stop' }).click()
  expect(await accessibilityFaultsOf(author.page, '[data-rewrite]')).toEqual([])
  // Read after the stop, when the text no longer grows. The chapter must then hold exactly this.
  const chosen = await versions().locator('p').first().textContent()
  await author.page.keyboard.press('Control+Enter')
  await versions().waitFor({ state: 'detached' })
  expect(await written()).toEqual([FIRST, chosen, '她蹲下去。'])
  await author.page.keyboard.press('Control+z')
  expect(await written()).toEqual([FIRST, PASSAGE, '她蹲下去。'])
  const [request] = author.server.requests
  expect(JSON.stringify(request?.messages)).toContain('去掉比喻')
})

test('a line that breaks and a missing model are told in place, and a version stays with its chapter', async () => {
  await select(PASSAGE)
  // Each answer is cut after its first piece: 灯光 arrives and 扫回来 does not. That remnant is what
  // the test looks for when it comes back to the chapter.
  author.answers = Array.from({ length: 9 }, () => ({ text: ['灯光', '扫回来'], cutAfter: 1 }))
  await popover().getByRole('button', { name: 'Polish' }).click()
  await popover().getByRole('button', { name: 'Rewrite', exact: true }).click()
  await versions().getByRole('alert').getByText('breaking off').waitFor()
  await open('夜渡')
  // The other chapter gets the very same passage, so equal text alone must not bring the versions
  // along.
  await author.page.keyboard.type(PASSAGE)
  expect(await versions().isVisible()).toBe(false)
  await open('退潮')
  await versions().getByText('灯光').waitFor()
  await author.page.keyboard.press('Escape')
  await versions().waitFor({ state: 'detached' })
  // This holds for the tests below as well. Their rewriting ends in an alert, which is enough to
  // have versions that belong to a passage.
  await author.program.ask(async (api) => {
    for (const { id } of await api.listModelProviders()) await api.deleteModelProvider({ id })
  })
  await select(PASSAGE)
  await popover().getByRole('textbox').fill('更短')
  await author.page.keyboard.press('Enter')
  await versions().getByRole('alert').getByText('No model can answer yet').first().waitFor()
  await versions().getByText('All 3 versions failed.').waitFor()
  expect(await written()).toEqual([FIRST, PASSAGE, '她蹲下去。'])
  await author.page.keyboard.press('Escape')
})

test('of passages that read alike the one that is written anew stays marked, whatever comes above it', async () => {
  await open('夜渡')
  await author.page.keyboard.press('Control+a')
  await author.page.keyboard.type('灯亮了。\n灯亮了。\n她走了。')
  await prose().getByText('灯亮了').nth(1).click({ clickCount: 3 })
  await popover().getByRole('button', { name: 'Polish' }).click()
  await popover().getByRole('button', { name: 'Rewrite', exact: true }).click()
  await versions().getByRole('alert').waitFor()
  // Gives the index of the paragraph in which each mark starts, because the text could not tell
  // the two equal passages apart. The second one is at 1, and moves to 2 when a line is typed
  // above it.
  const marked = () =>
    prose().evaluate((root) =>
      [...(CSS.highlights.get('quillvane-rewritten') ?? [])].map(({ startContainer }) =>
        [...root.children].findIndex((paragraph) => paragraph.contains(startContainer)),
      ),
    )
  expect(await marked()).toEqual([1])
  await prose().focus()
  await author.page.keyboard.press('Control+Home')
  await author.page.keyboard.type('雨停了。\n')
  await expect.poll(marked).toEqual([2])
  // Once the author has changed it, the other one does not become it either.
  for (const key of ['ArrowDown', 'Delete']) await author.page.keyboard.press(key)
  // The caret stood at the start of the first 灯亮了。 after the new line. One line down, Delete takes
  // the 灯 from the second, which is the marked one.
  expect(await written()).toEqual(['雨停了。', '灯亮了。', '亮了。', '她走了。'])
  await expect.poll(marked).toEqual([])
  await versions().getByRole('button', { name: 'Write again' }).click()
  await versions().getByRole('alert').waitFor()
  // A 1 here would mean that the mark had jumped to the untouched paragraph with the same words.
  expect(await marked()).toEqual([])
  await author.page.keyboard.press('Escape')
})

test('versions whose passage was deleted are still there when their author comes back to the chapter', async () => {
  const { keyboard } = author.page
  await open('夜渡')
  await keyboard.press('Control+a')
  await keyboard.type('灯亮了。\n她走了。')
  await select('她走了')
  await popover().getByRole('button', { name: 'Polish' }).click()
  await popover().getByRole('button', { name: 'Rewrite', exact: true }).click()
  await versions().getByRole('alert').waitFor()
  await prose().focus()
  // Shift+Home selects the last line, the first Backspace empties it and the second removes the
  // paragraph that is left, so nothing remains of the passage.
  for (const key of ['Control+End', 'Shift+Home', 'Backspace', 'Backspace']) await keyboard.press(key)
  expect(await written()).toEqual(['灯亮了。'])
  await open('退潮')
  await open('夜渡')
  // The versions are found by their chapter, then, and do not need a passage to stand at.
  await versions().getByRole('alert').waitFor()
  await keyboard.press('Escape')
})

test('selected words become an asset, or are linked to the one that they speak of, where they stand', async () => {
  const dialog = author.page.getByRole('dialog', { name: 'Save as an asset' })
  await open('夜渡')
  await author.page.keyboard.press('Control+a')
  await author.page.keyboard.type('阿潮来了。\n阿潮走了。')
  // Hides the outer select, which takes a whole paragraph. The double click near the left edge
  // takes one word.
  const select = () =>
    prose()
      .getByText('阿潮走了')
      .dblclick({ position: { x: 12, y: 12 } })
  await select()
  // How much a double click selects depends on how the browser divides Chinese text into words, so
  // the result is read here and compared with the asset's coreSetting later.
  const word = await author.page.evaluate(() => getSelection()!.toString())
  await popover().getByRole('button', { name: 'More options' }).click()
  await popover().getByRole('button', { name: 'Save as an asset' }).click()
  await dialog.getByRole('textbox', { name: 'Name' }).fill('阿潮')
  await dialog.getByRole('button', { name: 'Create' }).click()
  await dialog.waitFor({ state: 'detached' })
  // Saving goes through a dialog, so the words are selected again for the second way in, the
  // shortcut.
  await select()
  await author.page.keyboard.press('Control+Shift+2')
  await dialog.getByRole('button', { name: 'Link to “阿潮”' }).click()
  await dialog.waitFor({ state: 'detached' })
  const assets = await author.program.ask((api) => api.listAssets({}))
  // The list has one entry, so linking has not made a second asset. The count is 1 although 阿潮
  // stands in both paragraphs.
  expect(assets).toMatchObject([{ name: '阿潮', coreSetting: word, chapterMentionCount: 1 }])
})
