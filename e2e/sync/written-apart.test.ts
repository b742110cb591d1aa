/*
 * Runs two copies of the program against one cloud and checks what each holds after changes that
 * were made while they were apart. The tests share the pair and the novel that beforeAll makes,
 * and what one test changes stays for the next, so their order counts: the third deletes the first
 * chapter, and the last quits the desk for good. The connection is cut through pair.cloud.isOut,
 * and changes are brought across by asking for a sync until the expected state shows.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'
import { TwoComputers } from './two-computers.ts'

const pair = new TwoComputers()
let atDesk: Program
let inTrain: Program

/** One novel with two chapters, which both computers have. */
beforeAll(async () => {
  ;[atDesk, inTrain] = await pair.startInSync()
  await atDesk.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    for (const title of ['One', 'Two']) await api.createChapter({ projectId, title })
  })
  // The desk has to send before the train can fetch, so the order of the two syncs counts. A novel
  // that has not come yet gives an empty list, and the wait goes on until both chapters are there.
  const arrived = () =>
    sync(atDesk)
      .then(() => sync(inTrain))
      .then(() => chaptersIn(inTrain))
  const isThere = async () => (await arrived()).length === 2
  await vi.waitUntil(isThere, { ...SOON, timeout: 60_000 })
})
afterAll(() => pair.dispose())

const SOON = { interval: 1000 }
const sync = (program: Program) => program.ask((api) => api.retrySyncNow())
const chaptersIn = (program: Program) =>
  program.ask(async (api) => {
    const [novel] = await api.listProjects()
    return novel ? api.listChapters({ projectId: novel.id }) : []
  })
const prose = ({ page }: Program) => page.getByRole('textbox', { name: 'Chapter prose' })

async function openFirstChapter({ page }: Program): Promise<void> {
  await page.evaluate("location.hash = '#/'")
  await page.reload() // it may have begun before sync was chosen
  await openWritingRoom(page)
  await page.locator('[data-chapter-prose][contenteditable=true]').waitFor()
}

type Changes = { title: string; outlineSummary?: string }
/** Both change this chapter. The train is in a tunnel until the desk has synced, so it is the one to be asked. */
async function disagree(place: number, changes: { train: Changes; desk: Changes }): Promise<void> {
  // The id is looked up in the program's own list, so a place has to mean the same chapter on
  // both.
  const change = async (program: Program, changed: Changes) => {
    const { id } = (await chaptersIn(program))[place]!
    await program.ask((api, input) => api.updateChapter(input), { id, ...changed })
  }
  pair.cloud.isOut = () => true
  await change(inTrain, changes.train)
  // Frozen before the cloud comes back, the train can't send its change first or see the desk's.
  process.kill(inTrain.mainPid, 'SIGSTOP')
  pair.cloud.isOut = () => false
  // Taken before the desk's change, so that a check of the cloud from earlier doesn't end the wait
  // below.
  const changedAt = Date.now()
  await change(atDesk, changes.desk)
  await sync(atDesk)
  const syncedAt = () => atDesk.ask(async (api) => (await api.getSyncHealth()).checkedAt ?? 0)
  await expect.poll(syncedAt, SOON).toBeGreaterThan(changedAt)
  process.kill(inTrain.mainPid, 'SIGCONT')
}

test('whoever decides on a title keeps the outline that only the other computer has written', async () => {
  await disagree(0, {
    train: { title: 'The lamp' },
    desk: { title: 'The tower', outlineSummary: 'Wren lights it.' },
  })
  const { page } = inTrain
  await page.getByRole('link', { name: 'Trash' }).click()
  const question = page.getByRole('button', { name: 'The lamp' })
  // Each round asks the train to sync again; the question bears the train's own title.
  await expect.poll(() => sync(inTrain).then(() => question.count()), SOON).toBe(1)
  await question.click()
  const choose = (field: string, side: string) =>
    page.getByRole('radiogroup', { name: field }).getByRole('radio', { name: side }).click()
  await choose('Name', 'This computer')
  const save = page.getByRole('button', { name: /^Use / })
  // It may want to hear of the outline first.
  if (await page.getByText('Choose which text stays.').isVisible()) await choose('Outline', 'The other one')
  await save.click()
  await save.waitFor({ state: 'detached' })
  const [chapter] = await chaptersIn(inTrain)
  expect(chapter).toMatchObject({ title: 'The lamp', outlineSummary: 'Wren lights it.' })
})

test('what was written on another computer does not come into the middle of the word that is being typed', async () => {
  const both = [atDesk, inTrain]
  for (const program of both) await openFirstChapter(program)
  await prose(atDesk).click()
  await atDesk.page.keyboard.type('The tide went out.')
  // Both have to hold the same sentence before the connection is cut, or the two endings would not
  // grow from one text.
  await prose(inTrain).getByText('The tide went out.').waitFor()
  pair.cloud.isOut = () => true
  for (const [program, text] of [
    [atDesk, ' The harbour sle'],
    [inTrain, ' The lamp bu'],
  ] as const) {
    await prose(program).click()
    await program.page.keyboard.press('Control+End')
    await program.page.keyboard.type(text)
  }
  pair.cloud.isOut = () => false
  for (const program of both) await sync(program)
  await prose(atDesk).getByText('The lamp bu').waitFor()
  await prose(inTrain).getByText('The harbour sle').waitFor()
  // No click comes before this, so the letters land wherever the caret was left when the other's
  // text came in: "bu" and "rns." make "burns." only if nothing has got between them.
  await atDesk.page.keyboard.type('eps.')
  await inTrain.page.keyboard.type('rns.')
  expect([await prose(atDesk).innerText(), await prose(inTrain).innerText()]).toEqual([
    expect.stringContaining('The harbour sleeps.'),
    expect.stringContaining('The lamp burns.'),
  ])
})

test('whoever writes in a chapter that another computer deletes reads so, whatever else the program has to ask', async () => {
  await disagree(1, { train: { title: 'Ebb' }, desk: { title: 'Flood' } })
  const { page } = inTrain
  await openFirstChapter(inTrain)
  const question = page.getByText('changed differently on two computers')
  await expect.poll(() => sync(inTrain).then(() => question.isVisible()), SOON).toBe(true)
  // The first chapter goes, which is the one open on the train, while the question still waiting
  // is about the second.
  await atDesk.ask(async (api) => {
    const [novel] = await api.listProjects()
    const [chapter] = await api.listChapters({ projectId: novel!.id })
    await api.deleteChapter({ id: chapter!.id })
  })
  // The desk goes first, so that its deletion is up before the train looks.
  const canWrite = async () => {
    for (const program of [atDesk, inTrain]) await sync(program)
    return prose(inTrain).getAttribute('contenteditable')
  }
  await expect.poll(canWrite, SOON).toBe('false')
  await expect
    .poll(() => page.getByText('This chapter was deleted elsewhere').isVisible(), { timeout: 5000 })
    .toBe(true)
})

test('what is written just before the program is quit is on the other computer', async () => {
  await atDesk.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.createChapter({ projectId: novel!.id, title: 'The last minute' })
  })
  // No sync is asked of the desk after the chapter is made, so quitting is its last chance to send
  // it.
  await atDesk.quit()
  const titles = () => chaptersIn(inTrain).then((chapters) => chapters.map(({ title }) => title))
  await expect.poll(() => sync(inTrain).then(titles), SOON).toContain('The last minute')
})
