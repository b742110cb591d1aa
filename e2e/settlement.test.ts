import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../backend/models/index.ts'
import { Computer, type Program } from './program.ts'
import { writeChapter } from './written-chapter.ts'

const of = (path: string) => ({ $result: path })
const call = (name: string, args: object): Answer => ({ calls: [{ name, args }] })
const PREPARE = [
  call('list_chapters', {}),
  call('list_assets', { type: 'character' }),
  call('prepare_chapter_sync', { chapter: of('list_chapters.items.0.ref') }),
]
const FOUND = {
  disposition: 'create',
  name: 'The letter is found',
  summary: 'Mei finds it under the quay.',
  links: [
    { assetId: of('list_assets.items.0.ref'), role: 'involved' },
    { assetId: of('list_assets.items.1.ref'), role: 'aware' },
  ],
}
const ref = of('prepare_chapter_sync.ref')
const SUBMIT = call('sync_chapter_story', { ref })
const SETTLE = [
  ...PREPARE,
  call('stage_chapter_story_change', { ref, ops: [{ section: 'events', action: 'append', change: FOUND }] }),
  SUBMIT,
]

let computer: Computer
let program: Program
let server: ModelServer
let projectId: string
/** What the model says next. */
let answers: Answer[] = []

beforeAll(async () => {
  computer = new Computer()
  server = await startModelServer({ answers: () => answers.shift() ?? { text: ['Noted.'] } })
  program = await computer.startWithWindows()
  await program.signIn('mei')
  await program.ask(
    (api, baseUrl) =>
      api.createModelProvider({
        type: 'custom',
        name: 'Scripted',
        apiKey: 'any',
        defaultModel: 'm',
        baseUrl,
      }),
    server.url,
  )
})
afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

let title: string
let novels = 0
beforeEach(async () => {
  title = `Tides ${++novels}`
  const made = await program.ask(async (api, name) => {
    const { id } = await api.createProject({ title: name, language: 'en-US' })
    for (const character of ['Mei', 'Wren'])
      await api.createAsset({ projectId: id, type: 'character', name: character })
    return { id, chapterId: (await api.createChapter({ projectId: id, title: 'Rain' })).id }
  }, title)
  projectId = made.id
  await writeChapter(program, made.chapterId, 'Mei finds a letter under the quay.')
})

const events = () =>
  program.ask(
    async (api, id) => (await api.listTimelineEvents({ projectId: id })).map(({ name }) => name),
    projectId,
  )
const log = () => program.page.getByRole('log', { name: 'Conversation' })
const approve = () => log().getByRole('button', { name: 'Approve', exact: true })

/** From the button over the chapter to the message that it has prepared. */
async function askForSettlement(): Promise<void> {
  const { page } = program
  answers = [...SETTLE]
  await page.evaluate(`location.hash = '#/projects/${projectId}'`)
  await page.reload()
  await page.getByRole('button', { name: 'Update the story record' }).click()
  await page.getByText('Update the story record of this chapter.').waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
}

test('the card names who was there, and after a restart the event is there once', async () => {
  await askForSettlement()
  await log().getByText('Event: The letter is found · Mei finds it under the quay.').waitFor()
  expect(await events()).toEqual([])
  await approve().click()
  await log().getByText('Noted.').waitFor()
  await log().getByRole('button', { name: 'Story record of Rain updated' }).waitFor()
  await program.page.getByRole('button', { name: 'The story record is up to date' }).waitFor()
  await program.quit()
  program = await computer.startWithWindows()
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
    program.ask(async (api) => {
      const run = (await api.listAiAssistantRunSummaries()).find(({ status }) => status === 'waiting_user')
      const events = run && (await api.joinAiAssistantRun({ sessionId: run.sessionId, runId: run.runId }))
      const asked = events?.findLast(({ eventType }) => eventType === 'approval_requested')
      const interactionId = asked?.payload.interactionId as string | undefined
      return run && interactionId ? { sessionId: run.sessionId, runId: run.runId, interactionId } : null
    }, undefined)
  await expect.poll(found).not.toBeNull()
  return (await found())!
}
const allow = (run: Waiting) =>
  program.ask((api, decision) => api.respondToAiAssistantApproval({ ...decision, approved: true }), run)

test.each(['after the approval', 'after the commit'])(
  'killed %s, a chapter is settled once',
  async (when) => {
    await askForSettlement()
    const run = await waiting()
    answers = [{ text: ['Noted.'], pauseMs: 60_000 }]
    const decided = allow(run).catch(() => {})
    if (when === 'after the commit') await expect.poll(events).toHaveLength(1)
    await program.kill()
    await decided
    program = await computer.startWithWindows()
    // A model that begins anew finds what is there already.
    const isThere = (await events()).length > 0
    const keep = call('stage_chapter_story_change', { ref, keep: { events: [0] } })
    answers = isThere ? [...PREPARE, keep, SUBMIT] : [...SETTLE]
    await program.ask(
      (api, { sessionId, runId }) => api.continueAiAssistantRun({ sessionId, sourceRunId: runId }),
      run,
    )
    const next = await waiting()
    await allow(next)
    await expect
      .poll(() =>
        program.ask(
          async (api, id) =>
            (await api.listAiAssistantRunSummaries()).find(({ runId }) => runId === id)?.status,
          next.runId,
        ),
      )
      .toBe('completed')
    expect(await events()).toEqual(['The letter is found'])
  },
)
