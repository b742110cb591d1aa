/*
 * Drives the running program through its windows and checks the marks that lie over a chapter's
 * prose: worn phrases, compliance words and names of assets. The marks are read from the CSS
 * highlight registry, and the mouse finds words by the measured place of a text range. The tests
 * share one program, one database and two chapters, and have to run in order, since later ones
 * build on text typed and phrases muted before them.
 */
import Database from 'better-sqlite3'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { compose } from '../input-method.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
  await program.signIn('lin')
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
    for (const title of ['输入', '名字']) await api.createChapter({ projectId, title })
    const coreSetting = '鹭屿的守灯人，晕海，从来不上船。'
    await api.createAsset({ projectId, name: '许伯', type: 'character', coreSetting })
  })
  await program.page.reload()
})
afterAll(() => computer.dispose())

const prose = (page = program.page) => page.getByRole('textbox', { name: 'Chapter prose' })

async function open(title: string, page = program.page) {
  const row = page.getByRole('button', { name: new RegExp(`${title}$`) })
  // The row is there when the writing room is open, the link when it is not. One of them has to
  // have appeared first, because isVisible below answers at once and would take a page that is
  // still loading for one outside the writing room.
  await row
    .or(page.getByRole('link', { name: '潮汐' }))
    .first()
    .waitFor()
  if (!(await row.isVisible())) await openWritingRoom(page, '潮汐')
  await row.click()
  await page.getByRole('heading', { name: title }).waitFor()
  // The heading alone is not enough: keys typed before the prose can be edited would be lost.
  await expect.poll(() => prose(page).getAttribute('contenteditable')).toBe('true')
}

/** The words that have a mark of this kind. */
const marked = (kind: string, page: Page = program.page) =>
  page.evaluate(
    (name) => Array.from(CSS.highlights.get(name) ?? [], (range) => (range as Range).toString()),
    `quillvane-${kind}`,
  )

/** Where words stand in the window. */
const placeOf = (words: string, page = program.page) =>
  prose(page).evaluate((root, wanted) => {
    // Looks at one text node at a time, so the words must not be split between nodes, and the
    // first place where they occur wins. To reach a later one, pass enough of what follows it: 许伯走
    // finds the second 许伯 in 许伯若无其事，许伯走了.
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      const start = walker.currentNode.textContent!.indexOf(wanted)
      if (start < 0) continue
      const range = document.createRange()
      range.setStart(walker.currentNode, start)
      range.setEnd(walker.currentNode, start + wanted.length)
      const { x, y, width, height } = range.getBoundingClientRect()
      return { x: x + width / 2, y: y + height / 2 }
    }
    throw new Error(`The chapter has no ${wanted}`)
  }, words)

/** How many changes the chapters' journal holds. */
function countJournalled(): number {
  // Opened anew for each count and read-only, since the program is using the same database
  // meanwhile.
  const database = new Database(computer.databasePath, { readonly: true })
  const count = database.prepare('SELECT count(*) FROM chapter_yjs_journal').pluck().get() as number
  database.close()
  return count
}

const button = (name: string | RegExp, page = program.page) => page.getByRole('button', { name })
const restOn = async (words: string) => {
  const { x, y } = await placeOf(words)
  // Starting 60 pixels higher makes the second move enter the words, even if the pointer was
  // resting on them already.
  await program.page.mouse.move(x, y - 60)
  await program.page.mouse.move(x, y)
}

test('a worn phrase is marked where it is written, until its author mutes it', async () => {
  await open('输入')
  await compose(program.page, 'ta', '他')
  await compose(program.page, 'zuijiaogouqi', '嘴角勾起')
  await expect.poll(() => marked('phrasing')).toEqual(['嘴角勾起'])

  await expect.poll(countJournalled).toBeGreaterThan(0)
  // Taken once the typed words have begun to reach the journal. The same number after muting and
  // undoing shows that neither is stored as a change of the chapter.
  const before = countJournalled()
  await restOn('嘴角勾起')
  await button(/嘴角勾起.*This novel/).waitFor()
  expect(await accessibilityFaultsOf(program.page)).toEqual([])
  await button(/Stock phrases.*This novel/).click()
  await expect.poll(() => marked('phrasing')).toEqual([])
  // The pointer is still on the card, which says less by now.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await button('Undo').click()
  await expect.poll(() => marked('phrasing')).toEqual(['嘴角勾起'])
  expect(countJournalled()).toEqual(before)

  // The caret has stayed in the prose.
  await program.page.keyboard.type('。')
  await expect.poll(() => prose().textContent()).toBe('他嘴角勾起。')
  await restOn('嘴角勾起')
  await button(/嘴角勾起.*All novels/).click()
  await expect.poll(() => marked('phrasing')).toEqual([])
})

test('what was muted everywhere stays away until the settings give it back', async () => {
  // The restart on the same computer shows that the muting was stored and not just kept in the
  // window.
  await program.quit()
  program = await computer.startWithWindows()
  await open('输入')
  await program.page.keyboard.press('End')
  // 走私 and 一船 in this sentence are for the next test, which expects them among the compliance
  // marks.
  await program.page.keyboard.insertText('他走私了一船信，惹上大麻烦，若无其事。')
  // 嘴角勾起 still stands in front of the new sentence, but the test before muted it for all novels,
  // so one phrase is left.
  await expect.poll(() => marked('phrasing')).toEqual(['若无其事'])
  await program.page.evaluate("location.hash = '#/settings?tab=writing'")
  await button('Mark again').waitFor()
  expect(await accessibilityFaultsOf(program.page)).toEqual([])
  await button('Mark again').click()
  await button('Mark again').waitFor({ state: 'hidden' })
  await open('输入')
  await expect.poll(() => marked('phrasing')).toEqual(['嘴角勾起', '若无其事'])
})

test('a banned word is red in every window, and platform words by the novel', async () => {
  const other = await program.openWindow()
  await other.evaluate("location.hash = '#/settings?tab=writing'")
  await other.getByRole('textbox', { name: 'Add to: Banned words' }).fill('一船')
  await other.keyboard.press('Enter')
  // The word was added in the other window, while the marks are read in the first. 走私 is there
  // through the category that is switched off below; 一船 is the author's own word and has to
  // outlast that switch.
  await expect.poll(() => marked('compliance')).toEqual(['走私', '一船'])
  await openWritingRoom(other, '潮汐')
  await other.getByRole('button', { name: 'Settings', exact: true }).click()
  await button('Checks', other).click()
  await other.getByRole('switch', { name: 'Crime · High risk' }).click()
  await expect.poll(() => marked('compliance')).toEqual(['一船'])
  await button(/Crime · High risk/, other).click()
  await other.getByText('走私', { exact: true }).waitFor()
  expect(await accessibilityFaultsOf(other)).toEqual([])
  await other.close()
})

test('a name is underlined as it is typed, and its card leads to the library', async () => {
  await open('名字')
  const { keyboard, mouse } = program.page
  await keyboard.type('灯塔里，')
  await compose(program.page, 'xubo', '许伯')
  await keyboard.type('若无其事，许伯走了。')
  await expect.poll(() => marked('asset-character')).toEqual(['许伯', '许伯'])
  await expect.poll(() => marked('phrasing')).toEqual(['若无其事'])

  // A paragraph that is parted keeps its marks, also in the first picture of it.
  for (let step = 0; step < 5; step++) await keyboard.press('ArrowLeft')
  // Counts in the animation frame that follows the key. Polling from outside could miss a frame
  // without marks, because it would see them once they are back.
  const drawn = await program.page.evaluateHandle(() => {
    const count = (kind: string) => CSS.highlights.get(`quillvane-${kind}`)?.size
    const counts = new Promise((resolve) => {
      const draw = () => resolve([count('phrasing'), count('asset-character')])
      document.addEventListener('keydown', () => requestAnimationFrame(draw), { once: true })
    })
    // The promise travels inside an object because evaluateHandle would wait for a bare one, and
    // this one resolves only after the Enter that is pressed next.
    return { counts }
  })
  // Five steps back from the end of 许伯走了。 the caret is right before the name. The paragraph parts
  // there, which leaves the phrase and one name above and the other name below: counts of 1 and 2.
  await keyboard.press('Enter')
  expect(await drawn.evaluate(({ counts }) => counts)).toEqual([1, 2])

  const { x, y } = await placeOf('许伯走')
  // The middle of 许伯走 lies in its second character, so ten pixels to the left is still on the
  // name.
  await mouse.click(x - 10, y)
  const card = program.page.getByRole('group', { name: '许伯' })
  await card.getByText('鹭屿的守灯人').waitFor()
  await keyboard.press('ArrowRight')
  await card.waitFor({ state: 'hidden' })
  // Behind the end of the line the name isn't under the pointer.
  await mouse.click(x + 400, y)
  expect(await card.count()).toBe(0)
  await mouse.click(x - 10, y)
  await card.getByRole('button', { name: 'Open in the asset library' }).click()
  await program.page.getByRole('heading', { name: '许伯' }).first().waitFor()
})

test('where a name stands in a marked sentence, a click shows its card alone', async () => {
  const { page } = program
  await button('Writing').click()
  await open('名字')
  await page.keyboard.press('Control+End')
  await page.keyboard.insertText('许伯的旅程才刚开始。')
  await expect.poll(() => marked('phrasing')).toContain('许伯的旅程才刚开始。')
  // The middle of these five characters is 的, behind the name, so the pointer rests on the marked
  // sentence but not on 许伯.
  await restOn('许伯的旅程')
  const hint = page.getByRole('group', { name: 'Sentimental ending' })
  await hint.waitFor()
  // Here the middle falls on 伯, and the click to the left of it hits the place where both marks
  // overlap.
  const { x, y } = await placeOf('许伯的')
  await page.mouse.click(x - 10, y)
  await page.getByRole('group', { name: '许伯' }).waitFor()
  await page.mouse.move(x - 9, y)
  // The small move could call up the hint after a delay, so its absence counts only after some
  // time.
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(await hint.count()).toBe(0)
  await page.keyboard.press('Escape')
})

test('when the check fails twice the marks go on, and the settings say what is missing', async () => {
  const { page } = program
  await button('Writing').click()
  await open('名字')
  await page.keyboard.press('Control+End')
  for (const words of ['不动声色', '面面相觑']) {
    await expect.poll(() => page.workers().length).toBe(1)
    const [worker] = page.workers()
    // Listens before the worker is broken, as a quick close would otherwise be missed and the wait
    // never end.
    const isOver = new Promise((resolve) => worker!.once('close', resolve))
    await worker!.evaluate(() => {
      // Thrown from a timer, the error is uncaught in the worker. Thrown directly, it would merely
      // reject this evaluate call.
      setTimeout(() => {
        throw new Error('broken')
      })
    })
    await isOver
    await page.keyboard.insertText(`${words}。`)
    await expect.poll(() => marked('phrasing')).toContain(words)
  }
  await page.evaluate("location.hash = '#/settings?tab=writing'")
  await page.getByText('Hints about a chapter as a whole are missing').waitFor()
})
