/*
 * Settles a chapter through the assistant and interrupts the program at several points, to check
 * that the event is recorded once and the review afterwards is finished once. Before each test a
 * new novel with one written chapter is made in the same running program. `askForSettlement` loads
 * the scripted calls and starts from the button over the chapter; `waiting` and `allow` then find
 * and answer the approval through the API. After a kill the tests set new answers, because the
 * model is asked anew.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../backend/models/index.ts'
import { Conversation, log, YES } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const PREPARE = [
  callOf('list_chapters', {}),
  callOf('list_assets', { type: 'character' }),
  callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.0.ref') }),
]
const FOUND = {
  disposition: 'create',
  name: 'The letter is found',
  summary: 'Mei finds it under the quay.',
  links: [
    { assetId: resultOf('list_assets.items.0.ref'), role: 'involved' },
    { assetId: resultOf('list_assets.items.1.ref'), role: 'aware' },
  ],
}
const ref = resultOf('prepare_chapter_sync.ref')
const SUBMIT = callOf('sync_chapter_story', { ref })
/**
 * A settlement that creates the event, for a chapter that has nothing on record.
 */
const SETTLE = [
  ...PREPARE,
  callOf('stage_chapter_story_change', {
    ref,
    ops: [{ section: 'events', action: 'append', change: FOUND }],
  }),
  SUBMIT,
]

const talk = new Conversation()
let projectId: string
let chapterId: string

beforeAll(() => talk.begin())
afterAll(() => talk.end())

let title: string
let novels = 0
// The counter gives each test a title and a novel of its own, so events of an earlier test don't
// count in a later one.
beforeEach(async () => {
  title = `Tides ${++novels}`
  const made = await talk.program.ask(async (api, name) => {
    const { id } = await api.createProject({ title: name, language: 'en-US' })
    // Has the novel open where the chapter is written, which is where the button is.
    await api.updateProjectOpenState({ projectId: id, lastDestination: 'writing' })
    for (const character of ['Mei', 'Wren'])
      await api.createAsset({ projectId: id, type: 'character', name: character })
    return { id, chapterId: (await api.createChapter({ projectId: id, title: 'Rain' })).id }
  }, title)
  ;({ id: projectId, chapterId } = made)
  await writeChapter(talk.program, chapterId, 'Mei finds a letter under the quay.')
})

const events = () =>
  talk.program.ask(
    async (api, id) => (await api.listTimelineEvents({ projectId: id })).map(({ name }) => name),
    projectId,
  )
const approve = () => log(talk.page).getByRole('button', { name: YES, exact: true })

/** From the button over the chapter to the message that it has prepared. */
async function askForSettlement(): Promise<void> {
  const { page } = talk
  // A copy, so that taking answers off the list can't empty `SETTLE` for the next test.
  talk.answers = [...SETTLE]
  await page.evaluate(`location.hash = '#/projects/${projectId}'`)
  // The novel was made through the API, so the page is loaded again at its address.
  await page.reload()
  await page.getByRole('button', { name: 'Update the story record' }).click()
  await page.getByText('Update the story record of this chapter.').waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
}

test('the card names who was there, and after a restart the event is there once', async () => {
  await askForSettlement()
  await log(talk.page).getByText('The letter is found · Mei finds it under the quay.').waitFor()
  // Staged and shown on the card, the event still isn't stored before the approval.
  expect(await events()).toEqual([])
  await approve().click()
  await log(talk.page).getByText('Fine.').waitFor()
  await log(talk.page).getByRole('button', { name: 'Story record of Rain updated' }).waitFor()
  await talk.page.getByRole('button', { name: 'The story record is up to date' }).waitFor()
  await talk.program.quit()
  await talk.start()
  expect(await events()).toEqual(['The letter is found'])
})

interface Waiting {
  sessionId: string
  runId: string
  interactionId: string
}

/** The run that waits for its author, and for which decision. */
async function waiting(): Promise<Waiting> {
  const found = () =>
    talk.program.ask(async (api) => {
      const run = (await api.listAiAssistantRunSummaries()).find(({ status }) => status === 'waiting_user')
      const events = run && (await api.joinAiAssistantRun({ sessionId: run.sessionId, runId: run.runId }))
      // The latest request counts, since a run may have asked before. Without one the result is
      // null, and the caller goes on polling.
      const asked = events?.findLast(({ eventType }) => eventType === 'approval_requested')
      const interactionId = asked?.payload.interactionId as string | undefined
      return run && interactionId ? { sessionId: run.sessionId, runId: run.runId, interactionId } : null
    }, undefined)
  await expect.poll(found).not.toBeNull()
  // `poll` doesn't hand back the value it saw, so the run is looked up once more.
  return (await found())!
}
const allow = (run: Waiting) =>
  talk.program.ask((api, decision) => api.respondToAiAssistantApproval({ ...decision, approved: true }), run)

test.each(['after the approval', 'after the commit'])(
  'killed %s, a chapter is settled once',
  async (when) => {
    await askForSettlement()
    const run = await waiting()
    // Holds back the answer after the approval for a minute, so that the run can't complete before
    // the kill.
    talk.answers = [{ text: ['Fine.'], pauseMs: 60_000 }]
    // Not awaited, since the kill may cut the call off. The catch is attached at once, so a
    // rejection doesn't fail the test as unhandled.
    const decided = allow(run).catch(() => {})
    // The stored event shows that the commit is through. In the other case the kill follows at
    // once, and the event may or may not be there.
    if (when === 'after the commit') await expect.poll(events).toHaveLength(1)
    await talk.program.kill()
    await decided
    await talk.start()
    // A model that begins anew finds what is there already.
    const isThere = (await events()).length > 0
    // Keeps the recorded event by its index, where `SETTLE` would create it again.
    const keep = callOf('stage_chapter_story_change', { ref, keep: { events: [0] } })
    talk.answers = isThere ? [...PREPARE, keep, SUBMIT] : [...SETTLE]
    await talk.program.ask(
      (api, { sessionId, runId }) => api.continueAiAssistantRun({ sessionId, sourceRunId: runId }),
      run,
    )
    // The continued run asks for an approval of its own; the decision given before the kill isn't
    // reused.
    const next = await waiting()
    await allow(next)
    // Searched by the id of the new run, because the killed one is in the list as well.
    await expect
      .poll(() =>
        talk.program.ask(
          async (api, id) =>
            (await api.listAiAssistantRunSummaries()).find(({ runId }) => runId === id)?.status,
          next.runId,
        ),
      )
      .toBe('completed')
    expect(await events()).toEqual(['The letter is found'])
  },
)

/**
 * Quoted with straight marks, while the chapter has curly ones. The finding is expected with the
 * chapter's own marks, so the quote has to be matched despite the difference.
 */
const CONTRADICTION = {
  type: 'state_conflict',
  severity: 3,
  quote: '"Good evening," said Wren.',
  evidence: { chapter: null, note: 'Wren is dead.' },
  suggestion: 'Let somebody else speak.',
}
const REVIEW = { text: [JSON.stringify({ findings: [CONTRADICTION] })] }

test('killed while it reviews a settled chapter, the program does that after its next start, once', async () => {
  const tide = 'The tide came in, and nobody spoke. '.repeat(10)
  await writeChapter(talk.program, chapterId, `“Good evening,” said Wren. ${tide}`)
  await askForSettlement()
  const run = await waiting()
  // The first text ends the run, and the second, held for a minute, keeps the review open until
  // the kill.
  talk.answers = [{ text: ['Fine.'] }, { ...REVIEW, pauseMs: 60_000 }]
  await allow(run)
  const reviews = () =>
    talk.server.requests.filter((request) => JSON.stringify(request).includes('foreshadow_leak'))
  // The kill has to wait until the review has reached the model, or there would be nothing to
  // interrupt.
  await expect.poll(() => reviews().length).toBe(1)
  await talk.program.kill()
  // Set before the start, because the program takes the review up again without being asked.
  talk.answers = [REVIEW]
  await talk.start()
  const told = () =>
    talk.program.ask(async (api, id) => {
      const { items } = await api.listNotifications()
      // Notifications are filtered by chapter, since the other tests use the same program.
      return {
        quotes: (await api.listConsistencyFindings({ chapterId: id })).map(({ quote }) => quote),
        outcomes: items.flatMap(({ target, outcome }) =>
          target?.kind === 'chapter' && target.chapterId === id ? outcome : [],
        ),
      }
    }, chapterId)
  await expect.poll(told).toEqual({ quotes: ['“Good evening,” said Wren.'], outcomes: ['findings'] })
  // Two requests in all: the one that the kill cut off and the one after the restart. A third
  // would mean that the review was repeated.
  expect(reviews()).toHaveLength(2)
})
