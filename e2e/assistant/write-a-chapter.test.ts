/*
 * Takes one chapter through planning, writing, undoing and editing, and then checks that an
 * approved change lands exactly once even if the program is killed around it. The first tests work
 * through the page, in one conversation beside the chapter Storm, and each starts from the text
 * the last one left. The kill tests go through the program's own calls instead: `say` starts a
 * run, `until` waits for its status, and `approve` answers the waiting change. Each of them has a
 * session and a chapter title of its own.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import type { RunIdentity } from '../../shared/assistant/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, openAssistant, YES } from '../conversation.ts'
import type { Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const PROSE = 'Snow fell on the harbour.\n\nMei did not look back.'
const STORM = { kind: 'chapter', name: 'Storm' }
/**
 * Counting starts at 0, so this is the third chapter, Storm. It depends on the order in which the
 * chapters are created below.
 */
const ref = { $result: 'list_chapters.items.2.ref' }
/**
 * These have to come before any call that uses `ref`, which points into the result of
 * `list_chapters`.
 */
const LOOK: Answer[] = [
  { calls: [{ name: 'list_chapters', args: {} }] },
  { calls: [{ name: 'read_scene_state', args: { chapter: ref } }] },
]
const PLAN = {
  name: 'manage_chapter_plans',
  args: {
    action: 'replace',
    chapters: [
      {
        chapter: ref,
        goal: 'Mei leaves, and nobody stops her.',
        coreConflict: 'Her brother holds the ticket',
        beats: ['The ferry is late', 'She leaves without the ticket'],
        forbiddenReveals: ['Who wrote the letter'],
      },
    ],
  },
}
const write = (content: string): Answer => ({
  calls: [{ name: 'replace_document', args: { ...STORM, content } }],
})

const talk = new Conversation()
let novel: { projectId: string; chapterIds: string[] }

beforeAll(async () => {
  await talk.begin()
  novel = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const chapterIds: string[] = []
    for (const title of ['Ebb', 'Flood', 'Storm'])
      chapterIds.push((await api.createChapter({ projectId, title })).id)
    return { projectId, chapterIds }
  })
  // The chapter is opened first, because `openStorm` reloads the page.
  await openStorm(talk.page)
  await openAssistant(talk.page)
})
afterAll(() => talk.end())

const prose = (page: Page) => page.getByRole('textbox', { name: 'Chapter prose' })
const button = (page: Page, name: string | RegExp) => log(page).getByRole('button', { name, exact: true })

async function openStorm(page: Page): Promise<void> {
  await page.reload()
  await openWritingRoom(page)
  await page.getByRole('button', { name: /Storm$/ }).click()
  // The prose can be there before it accepts typing, so this waits for the editable state.
  await prose(page).and(page.locator('[contenteditable=true]')).waitFor()
}

/**
 * Reads what is there at this moment without waiting, which is why most callers poll it. An empty
 * chapter gives one empty paragraph, `['']`.
 */
const textIn = (page: Page) => prose(page).getByRole('paragraph').allTextContents()

test('a chapter is planned, written into both windows, and taken back', async () => {
  const { page } = talk
  const other = await talk.program.openWindow()
  await openStorm(other)
  await talk.send('Write chapter 3', ...LOOK, { calls: [PLAN] })
  await log(page).getByText('Writing plan for chapter 3').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // Set before the click, since approving the plan lets the model ask for its next answer.
  talk.answers = [write(PROSE)]
  await button(page, YES).click()
  await log(page).getByText('Mei did not look back.').waitFor()
  // This is a second approval: the first was for the plan, this one is for the prose.
  await button(page, YES).click()
  await log(page).getByText('Fine.').waitFor()
  const written = PROSE.split('\n\n')
  await expect.poll(() => textIn(page)).toEqual(written)
  // The other window was never touched, so the text must have reached it by itself.
  await expect.poll(() => textIn(other)).toEqual(written)
  await log(page).getByText('1 of 1 written').waitFor()
  await log(page).getByRole('button', { name: 'Storm changed' }).click()
  await button(page, 'Undo').click()
  await log(page).getByText('The earlier text is back.').waitFor()
  await expect.poll(() => textIn(page)).toEqual([''])
  await expect.poll(() => textIn(other)).toEqual([''])
})

test('words that the author types while the card waits are never written over', async () => {
  const { page } = talk
  await talk.send('Write it anew', write('Rain.'))
  await log(page).getByText('Rain.').waitFor()
  // Puts the cursor into the prose, where the inserted text below has to go. Clicking the button
  // from a script does not take it away.
  await prose(page).click()
  talk.answers = [
    {
      calls: [{ name: 'edit_document', args: { ...STORM, edits: [{ oldText: 'sang', newText: 'hummed' }] } }],
    },
  ]
  // No hand is as quick: the words are still on their way when the approval leaves.
  await button(page, YES).evaluate((approve: HTMLElement) => {
    document.execCommand('insertText', false, 'She sang.')
    approve.click()
  })
  await log(page).getByText('hummed').waitFor()
  // "Rain." was approved, yet it must not replace words that its card did not know of.
  expect(await textIn(page)).toEqual(['She sang.'])
  // The model has to be told the author's words, or it could not find "sang" to replace.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages.at(-1))).toContain('She sang.')
  await button(page, YES).click()
  // Only the one word is exchanged, so the rest of the author's sentence stays.
  await expect.poll(() => textIn(page)).toEqual(['She hummed.'])
})

test('notes on a chapter that the assistant left unfinished are gone on with, or discarded', async () => {
  const { page } = talk
  // The sync is prepared and never finished, as the closing text ends the run. That is what leaves
  // the notes behind.
  await talk.send(
    'Note it down',
    LOOK[0]!,
    { calls: [{ name: 'prepare_chapter_sync', args: { chapter: ref } }] },
    { text: ['Later.'] },
  )
  const left = page.getByRole('region', { name: 'Story record updates left unfinished' })
  await left.getByText('The story record of Storm').waitFor()
  // The author has pointed at nothing, and the model must not think so.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).not.toContain('The author means')
  await left.getByRole('button', { name: 'Continue' }).click()
  const composer = page.getByRole('textbox', { name: 'Message to the assistant' })
  // The request is looked for in the message field, where the author can still change it.
  await expect.poll(() => composer.innerText()).toContain('Finish updating the story record')
  await left.getByRole('button', { name: 'Discard' }).click()
  // Discarding asks once more before the notes are gone.
  await left.getByRole('button', { name: 'Discard for good' }).click()
  await left.waitFor({ state: 'detached' })
})

/** Lets the model answer in a conversation, one request after the other. */
async function say(sessionId: string, ...script: Answer[]): Promise<RunIdentity> {
  // The script replaces whatever answers were left over. The run is only started here, so callers
  // use `until` before they rely on its outcome.
  talk.answers = script
  const turn = { sessionId, userMessageId: crypto.randomUUID(), content: 'Go on' }
  const { runId } = await talk.program.ask(async (api, authored) => {
    const [provider] = await api.listModelProviders()
    const model = { providerId: provider!.id, modelId: 'scripted' }
    return api.createAiAssistantRun({ ...authored, model })
  }, turn)
  return { sessionId, runId }
}

const until = ({ runId }: RunIdentity, status: string) =>
  expect
    .poll(() =>
      talk.program.ask(
        async (api, id) => (await api.listAiAssistantRunSummaries()).find((run) => run.runId === id)?.status,
        runId,
      ),
    )
    .toBe(status)

/** As the card does with the one change that waits. */
const approve = (run: RunIdentity) =>
  talk.program.ask(async (api, which) => {
    // The latest request for approval is the one that counts. There has to be one, so callers
    // first wait for `waiting_user`.
    const events = await api.joinAiAssistantRun(which)
    const asked = events.findLast(({ eventType }) => eventType === 'approval_requested')
    const interactionId = asked!.payload.interactionId as string
    await api.respondToAiAssistantApproval({ ...which, interactionId, approved: true })
  }, run)

/**
 * Holds what either of the two readers below needs, so that the kill test can call them in the
 * same way.
 */
interface Place {
  sessionId: string
  projectId: string
  title: string
}
/**
 * Taken from the callback of `Program.ask`, so it follows that signature when it changes.
 */
type Api = Parameters<Parameters<Program['ask']>[0]>[0]

/**
 * Gives "Storm" for the plan used here, and undefined while the session has none. A plan with two
 * chapters would give both titles with a comma between them.
 */
const plannedChapters = async (api: Api, { sessionId }: Place) =>
  (await api.getActivePlan({ sessionId }))?.chapters.map((chapter) => chapter.title).join()
const proseOfChapter = async (api: Api, { projectId, title }: Place) => {
  const chapters = await api.listChapters({ projectId })
  return (await api.getChapter({ id: chapters.find((chapter) => chapter.title === title)!.id }))?.plainText
}

test.each([
  { kind: 'plan', when: 'after the approval', isWritten: false },
  { kind: 'plan', when: 'after the commit', isWritten: true },
  { kind: 'prose', when: 'after the approval', isWritten: false },
  { kind: 'prose', when: 'after the commit', isWritten: true },
] as const)('killed $when, a change of the $kind lands once', async ({ kind, isWritten }) => {
  const isPlan = kind === 'plan'
  // A fresh title keeps the cases apart, so that no text from an earlier one is found.
  const title = crypto.randomUUID()
  const sessionId = await talk.program.ask(
    async (api, { projectId, name }) => {
      await api.createChapter({ projectId, title: name })
      const { id } = await api.createAiAssistantSession({ scopeType: 'project', projectId })
      // The first text is written without asking. Approval is switched to manual only afterwards,
      // for the change under test.
      await api.setAgentSettings({ sessionId: id, approvalMode: 'auto' })
      return id
    },
    { projectId: novel.projectId, name: title },
  )
  const document = { kind: 'chapter', name: title }
  const first = await say(sessionId, {
    calls: [{ name: 'replace_document', args: { ...document, content: 'One.' } }],
  })
  await until(first, 'completed')
  await talk.program.ask(
    (api, id) => api.setAgentSettings({ sessionId: id, approvalMode: 'manual' }),
    sessionId,
  )

  // The old text is still contained in the new one, so a second landing would not go unseen: it
  // would make "One. Two. Two.".
  const grow = {
    name: 'edit_document',
    args: { ...document, edits: [{ oldText: 'One.', newText: 'One. Two.' }] },
  }
  const change = { calls: [isPlan ? PLAN : grow] }
  const state = () =>
    talk.program.ask(isPlan ? plannedChapters : proseOfChapter, { sessionId, title, ...novel })
  // The state before is read while nothing is pending: "One." for prose, and no plan for a new
  // session.
  const [before, after] = [await state(), isPlan ? 'Storm' : 'One. Two.']
  const run = await say(sessionId, ...(isPlan ? LOOK : []), change)
  await until(run, 'waiting_user')
  // Holds the answer that follows the approval, so the run cannot complete before the kill.
  talk.answers = [{ text: ['Saved.'], pauseMs: 60_000 }]
  // Not awaited, because the kill may cut this call off. The empty catch keeps that from failing
  // the test.
  const approved = approve(run).catch(() => {})
  // Here the kill waits until the change can be read back. In the other cases it comes right away.
  if (isWritten) await expect.poll(state).toBe(after)
  await talk.program.kill()
  await approved
  await talk.start()

  // Without that wait the change may or may not have landed, and both are allowed. Anything in
  // between is not, so the state has to equal either `after` or `before`.
  const hasLanded = (await state()) === after
  if (!hasLanded) expect(await state()).toBe(before)
  // If the change is there, the model only has to finish. If not, it proposes the same change
  // again, and the plan needs its lookups first.
  talk.answers = hasLanded ? [{ text: ['Fine.'] }] : [...(isPlan ? LOOK : []), change]
  // As the button under an interrupted answer does.
  const { runId } = await talk.program.ask((api, which) => api.continueAiAssistantRun(which), {
    sessionId,
    sourceRunId: run.runId,
  })
  const next = { sessionId, runId }
  if (!hasLanded) {
    await until(next, 'waiting_user')
    // The change that was proposed again is a new one and needs an approval of its own.
    await approve(next)
  }
  await until(next, 'completed')
  // Both ways have to end in the same state, with the change made once.
  expect(await state()).toBe(after)
})
