/*
 * Checks the review that follows an update of the story record: its findings are marked in the
 * prose, explained on a card and in the chapter report, and resolved or dismissed from there. The
 * model is scripted: talk.answers holds the turns of the conversation, asides the answers to the
 * requests beside it, such as reviews and rewritten sentences. The tests share one conversation,
 * two windows on the same chapter and the findings of earlier tests, so their order matters.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, callOf, resultOf } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { writeChapter } from '../assistant/written-chapter.ts'
import { Conversation, log, YES } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

const talk = new Conversation()
/**
 * The array is kept here as well as handed to the conversation, so that each test can push the
 * next answer just before it is needed.
 */
const asides: Answer[] = (talk.asides = [])
let chapterId: string
let other: Page

const TEXT =
  '停航公告贴在邮政所的门背后，要关上门才看得见。沈渡关上门。屋里暗了，她点上马灯，凑近去看。自本月起，鹭屿邮路停航，复航日期另行通知。落款是七年前的冬至。纸黄了，四个角上的图钉却是新的。'
/**
 * The words as the chapter has them. The mark must cover exactly these, although the finding
 * quotes them with 「」.
 */
const SAID = '“换过一回图钉。”老温说'
const CONTRADICTION = {
  type: 'state_conflict',
  severity: 3,
  // With other quotation marks than the chapter has.
  quote: '「换过一回图钉。」老温说',
  evidence: { chapter: 1, note: '老温已经去世。' },
  suggestion: '让他弟弟来说这句话。',
}

beforeAll(async () => {
  await talk.begin()
  const made = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
    await api.createAsset({ projectId, type: 'character', name: '老温' })
    const ids = []
    for (const title of ['旧港的雾', '停航公告']) ids.push((await api.createChapter({ projectId, title })).id)
    // A novel without chapters, from which the notification has to lead back to this one.
    await api.createProject({ title: 'Storms', language: 'en-US' })
    return ids
  }, undefined)
  // The chapters are made one after the other, so index 1 is 停航公告, the same one that items.1 picks
  // in settle.
  chapterId = made[1]!
  for (const paragraph of [`她把图钉数了一遍，四颗。${TEXT}`, `${SAID}。他头也没抬。`, TEXT])
    await writeChapter(talk.program, chapterId, paragraph)
  await talk.page.reload()
  await openChapter(talk.page)
  other = await talk.program.openWindow()
  await openChapter(other)
})
afterAll(() => talk.end())

async function openChapter(page: Page) {
  await openWritingRoom(page, '潮汐')
  await page
    .getByRole('button', { name: /停航公告/ })
    .first()
    .click()
  await page.getByRole('heading', { name: '停航公告' }).waitFor()
}

/** From the button over the chapter to the review that follows. */
async function settle(findings: object[]) {
  const { page } = talk
  // The findings must be queued before the first click, since the review follows the conversation
  // by itself.
  asides.push({ text: [JSON.stringify({ findings })] })
  // Each call takes its reference from the result of the one before: the second chapter of the
  // list, then what was prepared for it, then the update itself.
  talk.answers = [
    callOf('list_chapters', {}),
    callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.1.ref') }),
    callOf('sync_chapter_story', { ref: resultOf('prepare_chapter_sync.ref') }),
  ]
  // The open report lies over the button in the header, and has one of its own.
  await page.getByRole('button', { name: 'Update the story record', exact: true }).last().click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // Returns after the consent and does not wait for the review, so callers have to poll for its
  // outcome.
  await log(page).getByRole('button', { name: YES, exact: true }).last().click()
}

const marked = (page: Page) =>
  page.evaluate(() =>
    Array.from(CSS.highlights.get('quillvane-finding') ?? [], (range) => (range as Range).toString()),
  )
const report = (page: Page) => page.getByRole('complementary', { name: 'Chapter report' })

async function clickMark(page: Page) {
  const place = await page.evaluate(() => {
    // Needs at least one mark, and takes the first. Without one there is no range to measure, and
    // the call fails.
    const [range] = CSS.highlights.get('quillvane-finding')!
    const { x, y, width, height } = (range as Range).getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })
  await page.mouse.click(place.x, place.y)
}

test('a dead man speaks: his words are marked in every window, until the author says that they mean it', async () => {
  const { page } = talk
  await settle([CONTRADICTION])
  // The update ran in the first window alone; the second has to learn of the finding without a
  // reload.
  for (const window of [page, other]) {
    await expect.poll(() => marked(window)).toEqual([SAID])
    await window.getByRole('button', { name: /停航公告.*1 consistency issue/ }).waitFor()
  }
  await other.getByRole('button', { name: 'Chapter report · 1' }).click()
  await report(other).getByText('老温已经去世。').waitFor()
  expect(await accessibilityFaultsOf(other, 'aside')).toEqual([])

  await clickMark(page)
  const card = page.getByRole('group', { name: 'Where people stand' })
  await card.getByRole('button', { name: 'See chapter 1' }).waitFor()
  await card.getByRole('button', { name: 'Intended' }).click()
  for (const window of [page, other]) await expect.poll(() => marked(window)).toEqual([])
  await card.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => marked(other)).toEqual([SAID])
  // The marked words are in the second paragraph. A click near the start of the first leaves the
  // mark, and the card goes with that.
  await page
    .getByRole('textbox', { name: 'Chapter prose' })
    .locator('p')
    .first()
    .click({ position: { x: 60, y: 10 } })
  await card.waitFor({ state: 'hidden' })
})

test('the sentence is written anew on the card of its issue, which is resolved by that', async () => {
  const { page } = talk
  await page.getByRole('button', { name: 'Chapter report · 1' }).click()
  asides.push({ text: ['“换过一回图钉。”', '老温的弟弟说。'] })
  await report(page).getByRole('button', { name: 'Rewrite' }).click()
  await report(page).getByText('老温的弟弟说').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  await report(page).getByRole('button', { name: 'Use this version' }).click()
  await report(page).getByText('Resolved').waitFor()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  // The quote ends before the full stop, while the new version brings its own. The paragraph must
  // have one between 说 and 他, not two.
  await prose.getByText('“换过一回图钉。”老温的弟弟说。他头也没抬。').waitFor()
  await expect.poll(() => marked(other)).toEqual([])
  const asked = JSON.stringify(talk.server.requests.at(-1)!.messages)
  // The model has to be told why the sentence is wrong, not just which one to rewrite.
  expect(asked).toContain('老温已经去世。')

  // Undoing in the prose also takes back the resolution: the old words return, and with them the
  // mark in both windows.
  await prose.press('ControlOrMeta+z')
  await prose.getByText(`${SAID}。他头也没抬。`).waitFor()
  for (const window of [page, other]) await expect.poll(() => marked(window)).toEqual([SAID])
  await report(page).getByText('Resolved').waitFor({ state: 'hidden' })
})

test('the notification of a changed chapter opens it from another novel, with its report', async () => {
  const { page } = talk
  // Written after the review, which makes its report out of date and gives both messages below
  // their cause.
  await writeChapter(talk.program, chapterId, '她又数了一遍。')
  await page.evaluate("location.hash = '#/'")
  await openWritingRoom(page, 'Storms')
  // Only a novel without chapters offers this, so the window has really left 潮汐 before the
  // notification is opened.
  await page.getByRole('button', { name: 'Write the first chapter' }).waitFor()
  await page.evaluate("location.hash = '#/notifications'")
  await page
    .getByRole('button', { name: /停航公告/ })
    .first()
    .click()
  await page.getByText('This chapter has changed since the review.').waitFor()
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  await report(page).getByText('The text or the story record has changed since the review.').waitFor()
})

test('whoever signs out under a review leaves at once, and finds it done when they are back', async () => {
  const before = talk.server.requests.length
  // Not awaited at once: settle runs up to its first await before it returns, so its answer is
  // already the last of the asides and can still be slowed down before anyone asks for it.
  const settled = settle([CONTRADICTION])
  // Whoever waits for it never gets away.
  Object.assign(asides.at(-1)!, { pauseMs: 600_000 })
  await settled
  const isReviewed = () =>
    talk.server.requests.slice(before).some(({ messages }) => JSON.stringify(messages).includes('severity'))
  // Signing out earlier would not meet a running review. A new request that speaks of severity
  // shows that it has begun.
  await expect.poll(isReviewed).toBe(true)
  await talk.program.signIn('mei')
  // Quotes other words than the interrupted review, so that the final check can tell which of the
  // two answers was stored.
  asides.push({ text: [JSON.stringify({ findings: [{ ...CONTRADICTION, quote: '沈渡关上门' }] })] })
  await talk.program.signIn('lin')
  const quotes = () =>
    talk.program.ask(
      async (api, id) => (await api.listConsistencyFindings({ chapterId: id })).map(({ quote }) => quote),
      chapterId,
    )
  await expect.poll(quotes).toEqual(['沈渡关上门'])
})
