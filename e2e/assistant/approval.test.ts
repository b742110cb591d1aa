/*
 * Runs the program against a scripted model and checks what becomes of an edit to the project
 * rules that waits for the author's decision. `send` gives a new project the same three rules and
 * starts a run; `until` polls its status, `open` lists the pending cards, `decide` answers one,
 * and `rules` reads the stored text back. Cards are read from the run's journal rather than from
 * the screen. The tests share the computer, the model server and `answers`, and those that kill
 * the program put a new one into `program` for the tests after them.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import type { RunIdentity } from '../../shared/assistant/index.ts'
import {
  type AssistantInteraction,
  projectAssistantJournal,
  type ToolItem,
} from '../../shared/assistant/turn/index.ts'
import { Computer, type Program } from '../program.ts'

const RULES = '不写梦。\n不写序章。\n每章三千字。'
const READ = { name: 'read_document', args: { kind: 'project-rules' } }
const edit = (oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { kind: 'project-rules', edits: [{ oldText, newText }] },
})
const QUESTION = {
  name: 'ask',
  args: { questions: [{ question: '谁离开？', options: [{ label: '美' }, { label: '雷恩' }] }] },
}

/**
 * Outlives the program: after a kill the same computer starts the next one, which must find the
 * conversations and rules again.
 */
let computer: Computer
let program: Program
let server: ModelServer
/**
 * Opened once, in the first program. A kill takes it away, so the tests that restart use
 * `program.page` instead.
 */
let other: Page
/** What the model says next. */
let answers: Answer[] = []

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  // The queue is read when a request arrives, so a test can refill `answers` while its run waits
  // for a decision. An empty queue yields a plain text answer, which lets a run end without being
  // scripted to the last step.
  server = await startModelServer({ answers: () => answers.shift() ?? { text: ['好。'] } })
  program = await computer.startWithWindows()
  other = await program.openWindow()
})

afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

interface Talk extends RunIdentity {
  projectId: string
}

/** Asks for something in the conversation of a novel of its own, which has these rules. */
async function send(...script: Answer[]): Promise<Talk> {
  // Set before the run is created, since the model may be asked as soon as the run exists.
  answers = script
  return program.ask(
    async (api, { url, rules }) => {
      // A provider made by an earlier call is used again, but the project is new each time, so one
      // test's edits cannot reach the rules of another.
      const [known] = await api.listModelProviders()
      const connection = { type: 'custom', baseUrl: url, apiKey: 'any', defaultModel: 'm' } as const
      const { id: providerId } = known ?? (await api.createModelProvider({ name: 'Scripted', ...connection }))
      const { id: projectId } = await api.createProject({ title: '潮间带来信', genre: 'fantasy' } as never)
      await api.upsertProjectInstructions({ projectId, content: rules })
      const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'project', projectId })
      const turn = { userMessageId: crypto.randomUUID(), content: '改一下规则' }
      const { runId } = await api.createAiAssistantRun({
        sessionId,
        ...turn,
        model: { providerId, modelId: 'm' },
      })
      return { sessionId, runId, projectId }
    },
    { url: server.url, rules: RULES },
  )
}

const rules = ({ projectId }: Talk) =>
  program.ask(async (api, id) => (await api.getProjectInstructions(id))?.content, projectId)
const status = ({ runId }: RunIdentity) =>
  program.ask(
    async (api, id) => (await api.listAiAssistantRunSummaries()).find((run) => run.runId === id)?.status,
    runId,
  )
const until = (talk: RunIdentity, state: string) => expect.poll(() => status(talk)).toBe(state)

/** What a window shows of a run that it follows. */
async function cards(run: RunIdentity, page = program.page): Promise<AssistantInteraction[]> {
  const { sessionId, runId } = run
  // A string expression takes no argument in Playwright, so the input is written into it as JSON.
  const events = await page.evaluate<never>(
    `quillVane.joinAiAssistantRun(${JSON.stringify({ sessionId, runId })})`,
  )
  return projectAssistantJournal(runId, events)
    .items.filter((item): item is ToolItem => item.kind === 'tool')
    .flatMap(({ interaction }) => interaction ?? [])
}
/**
 * The tests destructure the result in the order of the tool calls. A call without an interaction,
 * such as `READ`, leaves no card.
 */
const open = async (run: RunIdentity, page?: Page) =>
  (await cards(run, page)).filter((card) => card.status === 'pending')

/** Decides in one of the windows. */
function decide(run: RunIdentity, card: AssistantInteraction, answer: object, page = program.page) {
  const { sessionId, runId } = run
  // The two kinds take different answers: `answers` for a question, `approved` and perhaps
  // `reason` for a change. Nothing here checks that the answer fits the card.
  const member = card.kind === 'ask' ? 'respondToAiAssistantAsk' : 'respondToAiAssistantApproval'
  const input = { sessionId, runId, interactionId: card.interactionId, ...answer }
  return page.evaluate<{ outcome: string }>(`quillVane.${member}(${JSON.stringify(input)})`)
}
const lastRequest = (): readonly ChatMessage[] => server.requests.at(-1)!.messages

test('two windows decide what one answer asks, and only the last decision lets it go on', async () => {
  const calls = [QUESTION, edit('不写梦。', '多写梦。'), edit('三千字', '四千字'), READ]
  const run = await send({ calls: [READ] }, { calls })
  await until(run, 'waiting_user')
  // Two decisions out of three must not reach the model: the count is compared again when only the
  // question is left open.
  const asked = server.requests.length
  const [question, refused, approved] = await open(run, other)
  expect(await open(run)).toEqual([question, refused, approved])

  await decide(run, approved!, { approved: true }, other)
  await decide(run, refused!, { approved: false, reason: '梦不行' })
  await expect.poll(async () => (await open(run, other)).length).toBe(1)
  expect(await status(run)).toBe('waiting_user')
  expect(server.requests).toHaveLength(asked)
  await decide(run, question!, { answers: [{ question: '谁离开？', answers: ['美'] }] }, other)
  await until(run, 'completed')
  // Only the approved edit has landed: 三千字 became 四千字, while the refused one left 不写梦。 in place.
  expect(await rules(run)).toBe('不写梦。\n不写序章。\n每章四千字。')
  expect(JSON.stringify(lastRequest())).toContain('梦不行')
  // An old card in a window that has missed it all decides nothing.
  expect(await decide(run, refused!, { approved: true }, other)).toMatchObject({ outcome: 'run_terminal' })
})

test('what the author adds beside an open card stays, and in auto mode the next edit asks no more', async () => {
  const run = await send({ calls: [READ] }, { calls: [edit('三千字', '四千字')] })
  await until(run, 'waiting_user')
  // The added line leaves 三千字 where it was, so the waiting edit still finds its passage.
  const theirs = `${RULES}\n不写雨。`
  await program.ask((api, input) => api.upsertProjectInstructions(input), {
    projectId: run.projectId,
    content: theirs,
  })
  const { sessionId } = run
  // Auto mode is switched on after the first card has opened and does not settle it: that card
  // still needs a decision.
  await program.ask((api, id) => api.setAgentSettings({ sessionId: id, approvalMode: 'auto' }), sessionId)
  const [card] = await open(run, other)
  // Staged before the approval, because the approval sends the run on to the model. This edit gets
  // no `decide`, yet the run has to complete.
  answers = [{ calls: [edit('四千字', '五千字')] }]
  await decide(run, card!, { approved: true }, other)
  await until(run, 'completed')
  // Both edits show: 三千字 became 四千字 by approval and then 五千字 in auto mode, and the author's line
  // about rain is kept.
  expect(await rules(run)).toBe(theirs.replace('三千字', '五千字'))
})

test('a whole text is replaced only as the author saw it, and open pages read the new one', async () => {
  const replace = (content: string) => ({
    name: 'replace_document',
    args: { kind: 'project-rules', content },
  })
  const run = await send({ calls: [READ] }, { calls: [replace('什么都写。')] })
  await until(run, 'waiting_user')
  const [first] = await open(run, other)
  const mine = { projectId: run.projectId, content: `${RULES}\n不写雨。` }
  // The author adds a line in the other window after the proposal was made. Replacing the whole
  // text would wipe that line out, so approving the first card has to end in a conflict.
  await other.evaluate(`quillVane.upsertProjectInstructions(${JSON.stringify(mine)})`)
  answers = [{ calls: [replace('不写雨。')] }]
  await decide(run, first!, { approved: true })
  // The one open card is the second proposal, which the model makes after it was told of the
  // conflict.
  await expect.poll(async () => (await open(run)).length).toBe(1)
  expect(await rules(run)).toBe(mine.content)
  expect(lastRequest().at(-1)?.content ?? '').toContain('CONFLICT')

  // Open pages hear of the write, and read anew.
  await other.evaluate('quillVane.onDataChanged(({ kinds }) => (document.title = kinds.join()))')
  // This proposal came after the author's line, so replacing the whole text now goes through.
  await decide(run, (await open(run))[0]!, { approved: true })
  await until(run, 'completed')
  expect(await rules(run)).toBe('不写雨。')
  await expect.poll(() => other.title()).toBe('novels')
})

test('killed while a card waits, the question is back once and the edit is proposed afresh', async () => {
  const run = await send({ calls: [READ] }, { calls: [QUESTION, edit('不写梦。', '')] })
  await until(run, 'waiting_user')
  await program.kill()
  program = await computer.startWithWindows()
  const next = await goOn(run)
  // The cards of the killed run are closed. Of its two, only the question comes back in the new
  // run; the model must propose the edit again.
  expect(await open(run)).toEqual([])
  const [question, ...more] = await open(next)
  expect([question!.kind, more]).toEqual(['ask', []])
  answers = [{ calls: [edit('不写梦。\n', '')] }]
  await decide(next, question!, { answers: [{ question: '谁离开？', answers: ['雷恩'] }] })
  await expect.poll(() => open(next)).toMatchObject([{ kind: 'approval' }])
  expect(JSON.stringify(lastRequest())).toContain('雷恩')
  await decide(next, (await open(next))[0]!, { approved: true })
  await until(next, 'completed')
  expect(await rules(run)).toBe('不写序章。\n每章三千字。')
})

/** As the button under an interrupted answer does. */
async function goOn(run: Talk): Promise<Talk> {
  // Continuing makes a new run with its own id in the same session, so callers follow the returned
  // `Talk` from here on.
  const { runId } = await program.ask(
    (api, { sessionId, runId: sourceRunId }) => api.continueAiAssistantRun({ sessionId, sourceRunId }),
    run,
  )
  return { ...run, runId }
}

test.each([
  ['after the approval', 0],
  ['after the commit', 1],
])('killed %s, a change lands once', async (_when, written) => {
  const run = await send({ calls: [READ] }, { calls: [edit('三千字', '三千字以上')] })
  await until(run, 'waiting_user')
  // The long pause keeps the run from completing before the kill.
  answers = [{ text: ['存好了。'], pauseMs: 60_000 }]
  const [card] = await open(run)
  // Not awaited, since the kill may cut the call off; the catch keeps that from failing the test.
  const decided = decide(run, card!, { approved: true }).catch(() => {})
  if (written) await expect.poll(() => rules(run)).toContain('以上')
  await program.kill()
  await decided
  program = await computer.startWithWindows()
  // A kill right after the approval may fall before or after the write, so the rest of the test
  // follows what is stored rather than `written`.
  const wasWritten = (await rules(run))!.includes('以上')
  answers = [wasWritten ? { text: ['好。'] } : { calls: [edit('三千字', '三千字以上')] }]
  const next = await goOn(run)
  if (!wasWritten) {
    await until(next, 'waiting_user')
    await decide(next, (await open(next))[0]!, { approved: true })
  }
  await until(next, 'completed')
  // 三千字 is still in the text after the edit, so applying it a second time would show as 三千字以上以上.
  expect(await rules(run)).toBe(`${RULES.slice(0, -1)}以上。`)
  // If the change had landed, the continued run has to tell the model so, or the model could
  // propose it again.
  if (wasWritten) expect(JSON.stringify(lastRequest())).toMatch(/已存好|saved/)
})

test('a conversation that waits for its author is deleted at once', async () => {
  const run = await send({ calls: [READ] }, { calls: [edit('不写梦。', '')] })
  await until(run, 'waiting_user')
  const [card] = await open(run)
  const deleted = await program.ask(
    (api, sessionId) => api.deleteAiAssistantSession({ sessionId }),
    run.sessionId,
  )
  expect(deleted).toEqual({ drained: true })
  // The card was fetched before the deletion; a decision on it now fails and leaves the rules as
  // they were.
  await expect(decide(run, card!, { approved: true })).rejects.toThrow('does not exist')
  expect(await rules(run)).toBe(RULES)
})
