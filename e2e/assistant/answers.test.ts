/*
 * Runs the whole program against a scripted model server and checks that an assistant's answer
 * survives a crash, a quit and a change of account. `send` starts a run in a new conversation,
 * `follow` lets a page collect its text, and `said` reads what that page has so far. The tests
 * share one computer, one program and one server; those that end the program put the restarted one
 * into `program`, so each test relies on the one before to leave it running and signed in.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import type { AssistantRunEvent, RunIdentity } from '../../shared/assistant/index.ts'
import { Computer, type Program } from '../program.ts'

/** Nobody hears its end: however slow the machine is, the program leaves in mid-sentence. */
const STORY = Array.from({ length: 20_000 }, (_, line) => `${line} 雨停了，`).join('')

/**
 * Content that is not a string counts as empty, so the searches below can look at every message.
 */
const textOf = ({ content }: ChatMessage): string => (typeof content === 'string' ? content : '')
const ASKED = '每日字数目标在哪里设？'

/** Looks a question up in the guide, reads the page, and answers. */
function guided(messages: readonly ChatMessage[]): Answer {
  // The step is worked out from the messages alone, with no memory between calls. A run continued
  // after a restart therefore gets the answer that fits what its history still holds.
  const answers = messages.filter(({ role }) => role === 'tool').map(textOf)
  // A tool result with this word means that the guide's page has been read, so only the last
  // sentence remains.
  if (answers.some((answer) => answer.includes('totalChars'))) return { text: ['在首页。'] }
  if (answers.length === 0)
    return {
      text: ['我查一下。'],
      calls: [{ name: 'search_product_guide', args: { query: '每日字数目标' } }],
    }
  const args = { $result: 'search_product_guide.matches.0.read' }
  // After a restart the sentence may already be in the history. It is then not said again, and the
  // pause of two seconds, which gives the test time to kill the program, falls away.
  const hasSaidSo = messages.some((message) => textOf(message).includes('找到了'))
  return {
    text: hasSaidSo ? [] : ['找到了。'],
    calls: [{ name: 'read_product_guide', args }],
    pauseMs: hasSaidSo ? 0 : 2000,
  }
}

let computer: Computer
let program: Program
let server: ModelServer

beforeAll(async () => {
  computer = new Computer()
  // A conversation that contains the question gets the guided answer, any other the story: 188,890
  // characters in 47,223 pieces of up to four.
  server = await startModelServer({
    answers: (messages) =>
      messages.some((message) => textOf(message).includes(ASKED))
        ? guided(messages)
        : { text: STORY.match(/[\s\S]{1,4}/g)!, pauseMs: 4, staysOpen: true },
  })
  program = await computer.startWithWindows()
  await program.signIn('mei')
})

afterAll(async () => {
  // If the setup failed halfway, one of the two may never have been assigned; the other still has
  // to be ended.
  await computer?.dispose()
  await server?.close()
})

/** Sends a message in a conversation of its own. */
async function send(content: string): Promise<RunIdentity> {
  return program.ask(
    async (api, { url, text }) => {
      // A provider made by an earlier call is used again, so an account needs only one.
      const [known] = await api.listModelProviders()
      const provider =
        known ??
        (await api.createModelProvider({
          name: 'Scripted',
          type: 'custom',
          baseUrl: url,
          apiKey: 'any',
          defaultModel: 'scripted',
        }))
      // A new session each time keeps the question of one test out of the messages of another,
      // which decide how the server answers.
      const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'global' })
      const { runId } = await api.createAiAssistantRun({
        sessionId,
        userMessageId: crypto.randomUUID(),
        content: text,
        model: { providerId: provider.id, modelId: 'scripted' },
      })
      return { sessionId, runId }
    },
    { url: server.url, text: content },
  )
}

/** Lets a page follow a run as the pane does: it listens first, and then reads what was said before. */
async function follow(page: Page, run: RunIdentity): Promise<void> {
  // Live events wait in `early` until the journal has been read, so both are taken in order. An
  // event that comes both ways is taken once: after sequence 5, another 5 is skipped. Each
  // snapshot holds the full text of its segment and replaces the one before. Following another run
  // in the same page replaces `saidBy`.
  await page.evaluate(
    `(async (run) => {
      const segments = new Map()
      let last = 0
      const take = ({ sequence, eventType, payload }) => {
        if (sequence <= last) return
        last = sequence
        if (eventType === 'text_snapshot') segments.set(payload.segmentId, payload.text)
      }
      let early = []
      quillVane.onAiAssistantRunStream(run.runId, { onJournal: (event) => early ? early.push(event) : take(event) })
      for (const event of await quillVane.joinAiAssistantRun(run)) take(event)
      early.forEach(take)
      early = null
      window.saidBy = () => [...segments.values()].join('')
    })(${JSON.stringify(run)})`,
  )
}
const said = (page: Page): Promise<string> => page.evaluate('window.saidBy()')

test('an answer streams into two windows, and every word shown is there again after a crash', async () => {
  const other = await program.openWindow()
  const run = await send('讲个故事')
  await follow(program.page, run)
  await follow(other, run)
  await expect.poll(async () => (await said(other)).length).toBeGreaterThan(300)
  // Read before the kill, since the pages and what they show end with the program.
  const [here, there] = await Promise.all([said(program.page), said(other)])
  await program.kill()
  for (const shown of [here, there]) {
    expect(shown.length).toBeGreaterThan(0)
    expect(STORY.startsWith(shown)).toBe(true)
  }

  program = await computer.startWithWindows()
  const after = await program.ask(
    async (api, { sessionId, runId }) => ({
      events: await api.joinAiAssistantRun({ sessionId, runId }),
      messages: await api.listAiAssistantMessages({ sessionId }),
      summary: (await api.listAiAssistantRunSummaries()).find((summary) => summary.runId === runId),
    }),
    run,
  )
  expect(after.summary).toMatchObject({ status: 'interrupted', canContinue: true })
  const texts = after.events.filter(({ eventType }: AssistantRunEvent) => eventType === 'text_snapshot')
  const journaled = texts.map(({ payload }) => payload.text).join('')
  expect(STORY.startsWith(journaled)).toBe(true)
  // Whatever a window showed must already have been in the journal, so the journal may be longer
  // than either text but never differ from it.
  for (const shown of [here, there]) expect(journaled.startsWith(shown)).toBe(true)
  expect(after.messages.map(({ role, parts }) => [role, parts])).toEqual([
    ['user', [{ type: 'text', content: '讲个故事' }]],
    ['assistant', [{ type: 'text', content: journaled }]],
  ])
})

test('killed while it looks something up, the assistant goes on and says nothing twice', async () => {
  const run = await send(ASKED)
  await follow(program.page, run)
  // The page has been found, and the call that reads it is on its way.
  await expect.poll(() => said(program.page)).toBe('我查一下。找到了。')
  await program.kill()
  program = await computer.startWithWindows()
  // Remembers how many requests came before the restart, so that the first one after it can be
  // picked out.
  const asked = server.requests.length
  await program.ask(
    (api, { sessionId, runId }) => api.continueAiAssistantRun({ sessionId, sourceRunId: runId }),
    run,
  )
  const messages = () =>
    program.ask((api, sessionId) => api.listAiAssistantMessages({ sessionId }), run.sessionId)
  const texts = async () =>
    (await messages()).flatMap(({ parts }) => parts.map((part) => 'content' in part && part.content))
  await expect.poll(texts).toEqual([ASKED, '我查一下。', '找到了。', '在首页。'])
  const [resumed] = server.requests.slice(asked)
  const looked = resumed?.messages.flatMap(({ tool_calls: calls = [] }) =>
    calls.map((call) => call.function.name),
  )
  // The resumed request tells the model of the finished search alone. The reading call that was
  // cut off is not in the history, so the model can ask for it afresh.
  expect(looked).toEqual(['search_product_guide'])
})

test('quit or left for another account in mid-sentence, an answer keeps its words and can go on', async () => {
  // Two ways to leave, each of which ends with the same account signed in again. The second also
  // checks that the other account sees none of these runs.
  const leave = [
    async () => {
      expect(await program.quit()).toBe(0)
      program = await computer.startWithWindows()
    },
    async () => {
      await program.signIn('lin')
      expect(await program.ask((api) => api.listAiAssistantRunSummaries())).toEqual([])
      await program.signIn('mei')
    },
  ]
  for (const leaveAndComeBack of leave) {
    const run = await send('讲个故事')
    await follow(program.page, run)
    await expect.poll(async () => (await said(program.page)).length).toBeGreaterThan(100)
    const shown = await said(program.page)
    await leaveAndComeBack()
    const { summary, messages } = await program.ask(
      async (api, { sessionId, runId }) => ({
        summary: (await api.listAiAssistantRunSummaries()).find((other) => other.runId === runId),
        messages: await api.listAiAssistantMessages({ sessionId }),
      }),
      run,
    )
    expect(summary).toMatchObject({ status: 'interrupted', canContinue: true })
    // The first message is the user's, the second the assistant's; its first text part is the
    // answer.
    const [text] = messages[1]!.parts.flatMap((part) => (part.type === 'text' ? [part.content] : []))
    // The story consists of digits, spaces, Chinese characters and full-width commas, none of
    // which has a meaning of its own in a pattern, so the text can be used unescaped.
    expect(text).toMatch(new RegExp(`^${shown}`))
    expect(STORY.startsWith(text!)).toBe(true)
  }
})
