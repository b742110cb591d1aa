/*
 * Plays one scripted conversation about a two-chapter novel and checks what the pane, the dock and
 * the notification bell show of it. The tests share a page and a program and run in order: the
 * edit accepted in the first is the change that the third finds open, and the chapters the third
 * opens are the tabs that the fifth closes. A turn is the author's message followed by the model's
 * replies, so a test first decides what the model calls and then waits for the page. Changes from
 * outside the conversation go through the program's api.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, YES } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

/**
 * Chapters are asked for by title; the synopsis goes without a name.
 */
const read = (kind: string, name?: string) => ({ name: 'read_document', args: { kind, name } })
/**
 * The old text has to stand in the chapter as given: 'five' to 'seven' turns "for five years" into
 * "for seven years" and leaves the rest.
 */
const edit = (kind: string, name: string | undefined, oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { kind, name, edits: [{ oldText, newText }] },
})

const talk = new Conversation()
let novel: { projectId: string; ebb: string; flood: string }

beforeAll(async () => {
  await talk.begin()
  // Chapters are created in reading order, so "Ebb" is item 0 of the later chapter list. The ids
  // are kept because the tests rename and delete by id.
  novel = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const { id: ebb } = await api.createChapter({ projectId, title: 'Ebb' })
    const { id: flood } = await api.createChapter({ projectId, title: 'Flood' })
    return { projectId, ebb, flood }
  })
  // This sentence has to outlive the next write to the same chapter, since the first test edits
  // the word "five" in it. The 300 repeats of 25 characters add 7,500 characters of other prose.
  await writeChapter(talk.program, novel.ebb, 'The line has been dead for five years.')
  // What the assistant changes stands far down.
  await writeChapter(talk.program, novel.ebb, 'The tide comes and goes. '.repeat(300))
  await writeChapter(talk.program, novel.flood, 'The keeper waits.')
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

/**
 * Pane and dock are both complementary landmarks, so only the accessible name tells them apart.
 */
const pane = (page: Page) => page.getByRole('complementary', { name: 'AI assistant' })
const dock = (page: Page) => page.getByRole('complementary', { name: 'Open chapters and assets' })
/**
 * A plain string matches a part of the name, so the tests pass anchored patterns:
 * /^Notifications$/ must not match "Notifications (1)".
 */
const bell = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

test('with the pane closed its button says that somebody is asked, and who has seen the card needs no bell', async () => {
  const { page } = talk
  let goOn = () => {}
  // The executor runs at once, so goOn is already the real resolve when the next line uses the
  // promise. The reply with the edit is held back until it is called.
  const after = new Promise<void>((resolve) => (goOn = resolve))
  const change = { calls: [edit('chapter', 'Ebb', 'five', 'seven')], after }
  await talk.send('How long?', { calls: [read('chapter', 'Ebb')] }, change)
  await pane(page).getByRole('button', { name: 'Close', exact: true }).click()
  // The pane has to be gone before the reply is let through; otherwise the question could arrive
  // while it is still on view and the bell would have nothing to count.
  await pane(page).waitFor({ state: 'detached' })
  goOn()
  await bell(page, /^Notifications \(1\)$/).waitFor()
  await page.getByRole('button', { name: 'AI assistant (waiting for you)' }).click()
  await log(page).getByRole('button', { name: YES }).waitFor()
  // Checked before the answer is given: showing the card is enough to clear the count, whether or
  // not the author has decided.
  await bell(page, /^Notifications$/).waitFor()
  await log(page).getByRole('button', { name: YES }).click()
  await log(page).getByText('Fine.').waitFor()
  await bell(page, /^Notifications$/).waitFor()
  // Beside the page on which chapters are written, it is read there.
  await log(page).getByRole('button', { name: 'Open beside: Ebb' }).click()
  await page.getByRole('textbox', { name: 'Chapter prose' }).getByText('seven years').waitFor()
})

test('what was written unasked is told once, with the change and its undo', async () => {
  const { page } = talk
  // From here on edits are made without a card. The setting is never put back in these tests, and
  // the later ones rely on that: they send edits and click no consent.
  await pane(page).getByRole('button', { name: 'Ask first' }).click()
  await page.getByRole('menuitemradio', { name: /^Auto/ }).click()
  await talk.send(
    'Fill in the overview',
    { calls: [read('project-synopsis')] },
    { calls: [{ name: 'replace_document', args: { kind: 'project-synopsis', content: 'A ferry town.' } }] },
    { text: ['“Well?”\n“Done, see app://projects/x/synopsis.md”'] },
  )
  // Dialogue keeps its lines.
  const said = log(page).getByText('Done, see something in your novel')
  expect(await said.innerText()).toBe('“Well?”\n“Done, see something in your novel”')
  await log(page).getByRole('button', { name: 'Novel overview changed' }).click()
  await log(page).getByText('A ferry town.').waitFor()
  await log(page).getByRole('button', { name: 'Undo', exact: true }).click()
  await log(page).getByText('The earlier text is back.').waitFor()
  // count() doesn't wait, so it comes after the undo has been confirmed. The change has its own
  // entry already, and a second one for the same write would be a repetition.
  expect(await log(page).getByText('Written · Novel overview').count()).toBe(0)
})

test('beside the conversation chapters stay right, whatever happens to them in another window', async () => {
  const { page } = talk
  await pane(page).getByRole('button', { name: 'Open as a page' }).click()
  // The first answer has changed this one: it stands open with the change in its place.
  await log(page).getByRole('button', { name: 'Open beside: Ebb' }).click()
  await dock(page).getByText('1 change').waitFor()
  // The replaced word is kept in a del element at its place in the prose, so its position tells
  // where the change stands.
  const change = dock(page).locator('del')
  expect(await change.textContent()).toBe('five')
  // The box is measured from the top of the viewport. With y between 0 and the window's height the
  // dock must have scrolled down to the change, as long prose stands before it.
  const { y } = (await change.boundingBox())!
  expect(y > 0 && y < (await page.evaluate(() => window.innerHeight))).toBe(true)
  await dock(page).getByRole('button', { name: 'All chapters' }).click()
  await dock(page).getByRole('button', { name: /Flood/ }).click()
  await dock(page).getByText('The keeper waits.').waitFor()
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])

  // The chapter is deleted from a second window, so the first page can't know of it from an action
  // of its own.
  const other = await talk.program.openWindow()
  await writeChapter(talk.program, novel.ebb, 'Nobody calls.')
  await other.evaluate(`quillVane.deleteChapter({ id: '${novel.flood}' })`)
  // Stands for the author coming back to this window; what happened elsewhere is looked for only
  // after it.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await dock(page).getByText('This chapter was deleted.').waitFor()
  // Without exact the name would also match the button "Close: Ebb".
  await dock(page).getByRole('button', { name: 'Ebb', exact: true }).click()
  await dock(page).getByText('Nobody calls.').waitFor()
  // The new sentence was added and the accepted edit is still in the text; only the offer to take
  // it back is gone.
  await dock(page).getByText('for seven years').waitFor()
  // What the author has written since can't be taken back with the change.
  expect(await dock(page).getByText('1 change').count()).toBe(0)

  // The wait starts before the message is sent and is awaited after it, because the mark may have
  // come and gone by the time the turn is over.
  const updated = dock(page).getByText('Just updated').waitFor()
  await talk.send(
    'And then?',
    { calls: [read('chapter', 'Ebb')] },
    { calls: [edit('chapter', 'Ebb', 'Nobody', 'Somebody')] },
  )
  await updated
  await dock(page).getByText('Somebody calls.').waitFor()
})

test('of a long novel every chapter opens, and the list keeps its place behind it', async () => {
  const { page } = talk
  // 120 new chapters and "Ebb" make the 121 that the list must count; "Flood" was deleted in the
  // test before.
  await talk.program.ask(async (api, { projectId }) => {
    for (let number = 1; number <= 120; number++)
      await api.createChapter({ projectId, title: `Tide ${number}` })
  }, novel)
  await dock(page).getByRole('button', { name: 'All chapters' }).click()
  await dock(page).getByText('121 chapters').waitFor()
  // The space after the 9 keeps "Tide 90" to "Tide 99" out. Hovering puts the pointer over the
  // list, which is where the wheel then turns.
  await dock(page)
    .getByRole('button', { name: /Tide 9 / })
    .hover()
  await page.mouse.wheel(0, 10_000)
  await dock(page)
    .getByRole('button', { name: /Tide 112/ })
    .click()
  await dock(page).getByRole('heading', { name: 'Tide 112' }).waitFor()
  // The chapter is renamed behind the page's back while it stands open, so its tab has to take on
  // the new title.
  await talk.program.ask(async (api, { projectId }) => {
    const chapters = await api.listChapters({ projectId })
    const { id } = chapters.find(({ title }) => title === 'Tide 112')!
    await api.updateChapter({ id, title: 'Spring tide' })
  }, novel)
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await dock(page).getByRole('button', { name: 'Spring tide', exact: true }).waitFor()
  await dock(page).getByRole('button', { name: 'All chapters' }).click()
  // The words after the title single out the row in the list from the tab of the same name. No
  // wheel turn comes first this time, as the list is expected where it was left.
  await dock(page)
    .getByRole('button', { name: /Spring tide not/ })
    .click()
  await dock(page).getByRole('button', { name: 'Close', exact: true }).click()
})

test('a new plan opens where nothing else is in front, and counts what is written', async () => {
  const { page } = talk
  for (const name of ['Close: Ebb', 'Close: Flood']) {
    // The tabs are closed from the keyboard. "Flood" still has one, although its chapter is
    // deleted.
    await dock(page).getByRole('button', { name }).focus()
    await page.keyboard.press('Enter')
  }
  // A path into the result of an earlier call, here the ref of the first listed chapter. It is
  // filled in while the turn runs, since the test can't know the ref beforehand.
  const chapter = { $result: 'list_chapters.items.0.ref' }
  const planned = {
    chapter,
    goal: 'The line rings.',
    coreConflict: 'Nobody dares to answer',
    beats: ['It rings', 'It stops'],
    forbiddenReveals: ['Who calls'],
  }
  const plan = { action: 'replace', chapters: [planned] }
  // The order matters: the list supplies the ref that the next two calls use, and the plan has to
  // exist before the edit so that the edit can count as "1 of 1 written".
  await talk.send(
    'Plan it',
    { calls: [{ name: 'list_chapters', args: {} }] },
    { calls: [{ name: 'read_scene_state', args: { chapter } }] },
    { calls: [{ name: 'manage_chapter_plans', args: plan }] },
    { calls: [read('chapter', 'Ebb')], pauseMs: 100 },
    { calls: [edit('chapter', 'Ebb', 'seven years.', 'seven years. It rings.')], pauseMs: 100 },
  )
  await log(page).getByRole('button', { name: 'Writing by plan: 1 of 1' }).waitFor()
  await dock(page).getByRole('heading', { name: 'Writing plan for chapter 1' }).waitFor()
  await dock(page).getByText('The line rings.').waitFor()
  await dock(page).getByText('1 of 1 written').waitFor()

  // The tab goes on with the next one, however it was opened, and leaves in front what is read there.
  await log(page).getByRole('button', { name: 'Open beside: Writing plan' }).click()
  // The first test's turn left a button of the same name in the log, so the last one belongs to
  // this turn.
  await log(page).getByRole('button', { name: 'Open beside: Ebb' }).last().click()
  await dock(page).getByText('It rings.').waitFor()
  const later = { $result: 'list_chapters.items.1.ref' }
  // Keeps the action and swaps the chapters: the new plan is for the second listed chapter only.
  const next = { ...plan, chapters: [{ chapter: later, beats: ['It falls silent'] }] }
  await talk.send(
    'Plan it anew',
    { calls: [{ name: 'list_chapters', args: {} }] },
    { calls: [{ name: 'read_scene_state', args: { chapter: later } }] },
    { calls: [{ name: 'manage_chapter_plans', args: next }] },
    { text: ['Planned.'] },
  )
  await log(page).getByText('Planned.').waitFor()
  // isVisible() doesn't wait, so the turn must be over first. "It rings." stands in the prose of
  // "Ebb", which shows that the new plan has not pushed the chapter aside.
  expect(await dock(page).getByText('It rings.').isVisible()).toBe(true)
  await dock(page).getByRole('button', { name: 'Writing plan', exact: true }).click()
  await dock(page).getByText('It falls silent').waitFor()
})

test('a new conversation names chapters as they are called now, and its novel again once that is restored', async () => {
  const { page, program } = talk
  await page.getByRole('button', { name: 'New conversation' }).first().click()
  await page.getByRole('button', { name: /^Check .+ against/ }).waitFor()
  // All chapters get the same title, so the test needn't know which of them the suggestion names.
  await program.ask(async (api, projectId) => {
    for (const { id } of await api.listChapters({ projectId: projectId! }))
      await api.updateChapter({ id, title: 'Low water' })
  }, novel.projectId)
  // No focus event is sent here; the open page has to take up the new title without one.
  await page.getByRole('button', { name: 'Check Low water against' }).waitFor()

  const about = page.getByRole('combobox', { name: 'Which novel to talk about' })
  await program.ask((api, id) => api.deleteProject({ id: id! }), novel.projectId)
  // Polled, because the box may still show the old novel for a moment after the deletion has
  // returned.
  await expect.poll(() => about.innerText()).not.toContain('Tides')
  await program.ask((api, id) => api.restoreProject({ id: id! }), novel.projectId)
  await expect.poll(() => about.innerText()).toContain('Tides')
})
