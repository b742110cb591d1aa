/*
 * Holds long conversations against a scripted server that refuses requests above `takes` tokens,
 * to see that the program sums up older turns in time, loses no early fact and survives a kill
 * during a summary. The server tells summary requests from ordinary ones by `isRecord` and answers
 * them apart. `takes`, `isSlow` and `next` are shared switches that the tests set while the server
 * runs, so each test has to leave or set them as it needs them. A last test edits a message while
 * its answer still comes in.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import { untilAnswered } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { writeChapter } from './written-chapter.ts'

let computer: Computer
let program: Program
let server: ModelServer
/** What the server reads at once, in tokens of four characters. */
let takes = 32_000
/** Summaries that take for ever. */
let isSlow = false
/** What the model says next, in the place of an ordinary answer. */
let next: Answer[] = []

const textOf = (messages: readonly ChatMessage[]) =>
  messages.map(({ content }) => content as string).join('\n')
/**
 * Only the last message is searched, as the mark at the end of the record tells a request for a
 * summary from a question.
 */
const isRecord = (messages: readonly ChatMessage[]) =>
  textOf(messages.slice(-1)).includes('[End of the record]')
const sizeOf = (value: unknown) => Math.round(JSON.stringify(value).length / 4)
/**
 * Tokens by kind of request, with 250 added to each for the answer. A refused request isn't
 * counted.
 */
const spent = { summaries: 0, answers: 0 }

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  server = await startModelServer({
    answers(messages, body) {
      const input = sizeOf(body)
      const message = `This model's maximum context length is ${takes} tokens, but ${input} were sent.`
      // The message names the limit. In the second test the provider claims 128,000, and this
      // refusal is where the figure of 16,000 is given to the program.
      if (input > takes) return { status: 400, body: { error: { message, code: null } } }
      spent[isRecord(messages) ? 'summaries' : 'answers'] += input + 250
      // The name is repeated only if the request still holds it. Once a summary or a cut has lost
      // it, no later answer can bring it back, so finding it at the end proves that it was carried
      // all the way.
      const known = textOf(messages).includes('Odile') ? 'The keeper is called Odile. ' : ''
      // Summaries are answered before `next` is touched, so they never use up an answer that a
      // test has laid out for the conversation.
      if (isRecord(messages))
        return {
          text: [`## Goal\nA novel.\n## Decisions\n${known}${'It rains. '.repeat(90)}`],
          ...(isSlow && { pauseMs: 60_000 }),
        }
      // The last question in the whole text is the one being asked, since earlier ones may still
      // stand before it.
      const question = textOf(messages)
        .match(/Question \d+/g)
        ?.at(-1)
      return (
        next.shift() ?? {
          text: [`Answer to ${question}. ${'The tide goes out. '.repeat(52)}`],
          usage: { input, output: 250 },
        }
      )
    },
  })
  program = await computer.startWithWindows()
})
afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

/** A conversation with a provider of its own, of which its author says how much it reads. */
const begin = (contextWindowTokens: number): Promise<{ sessionId: string; providerId: string }> =>
  program.ask(
    async (api, given) => {
      const provider = { name: 'Scripted', type: 'custom', apiKey: 'any', defaultModel: 'm' } as const
      const { id: providerId } = await api.createModelProvider({ ...provider, ...given })
      const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'global' })
      return { sessionId, providerId }
    },
    { baseUrl: server.url, contextWindowTokens },
  )

/** Asks one question after the other, and answers how the last run has ended. */
const talk = (conversation: Awaited<ReturnType<typeof begin>>, from: number, to: number, first = '') =>
  program.ask(
    async (api, { sessionId, providerId, from: start, to: end, first: fact }) => {
      let status = ''
      for (let turn = start; turn <= end; turn++) {
        // The filler is 52 times 19 characters, 988 in all or about 247 tokens by the server's
        // count. With an answer of like size, a turn adds some 500 tokens. The fact is told in the
        // first turn alone.
        const content = `Question ${turn}. ${turn === start ? fact : ''} ${'The tide comes in. '.repeat(52)}`
        const model = { providerId, modelId: 'm' }
        const { runId } = await api.createAiAssistantRun({
          sessionId,
          userMessageId: crypto.randomUUID(),
          content,
          model,
          language: 'en-US',
        })
        // The next question waits until this run has ended, as the turns must follow each other.
        do {
          await new Promise((resolve) => setTimeout(resolve, 5))
          const runs = await api.listAiAssistantRunSummaries()
          status = runs.find((run) => run.runId === runId)!.status
        } while (status === 'running')
        // The first run that fails ends the talk, and its turn is named, as in "7: interrupted",
        // so a failed comparison shows where it broke.
        if (status !== 'completed') return `${turn}: ${status}`
      }
      return status
    },
    { ...conversation, from, to, first },
  )

const lastAsked = () => server.requests.findLast(({ messages }) => !isRecord(messages))!.messages

test('after many turns the first fact is known and the last exchange stands, also when the program died while it summed up', async () => {
  // The environment can ask for a longer talk; the token totals are printed only then.
  const turns = Number(process.env.TURNS ?? 30)
  const conversation = await begin(32_000)
  expect(await talk(conversation, 1, turns, 'The keeper of the light is called Odile.')).toBe('completed')
  const isTold = (words: string) => textOf(lastAsked()).includes(words)
  // Each text is compared together with its result, so that a failure shows which one is missing.
  for (const said of ['Odile', `Question ${turns - 1}.`, `Answer to Question ${turns - 1}.`])
    expect([said, isTold(said)]).toEqual([said, true])
  if (process.env.TURNS) console.log(turns, spent, spent.summaries / spent.answers)

  // From now on a summary hangs for a minute, which gives the kill time to fall into it.
  isSlow = true
  const records = () => server.requests.filter(({ messages }) => isRecord(messages)).length
  const before = records()
  // This talk isn't awaited, because the kill cuts it off; its rejection is swallowed. Forty more
  // turns are there to bring on the next summary.
  void talk(conversation, turns + 1, turns + 40).catch(() => {})
  await expect.poll(records).toBe(before + 1)
  await program.kill()
  isSlow = false
  program = await computer.startWithWindows()
  expect(await talk(conversation, 900, 900)).toBe('completed')
  // One summary was begun and died with the program, and a second was made after the start: two
  // more than before, and no third.
  expect(records()).toBe(before + 2)
  expect(isTold('Odile')).toBe(true)
})

test('a server that takes less than its provider says answers all the same, and the ring shows what it takes', async () => {
  takes = 16_000
  const conversation = await begin(128_000)
  expect(await talk(conversation, 1, 30)).toBe('completed')
  await program.ask(async (api) => api.updateAppPreferences({ showContextUsage: true }))
  const { page } = program
  // The address below differs only in its hash, which loads no page anew, so the reload has to
  // come first.
  await page.reload()
  await page.goto(new URL(`#/ai-assistant?session=${conversation.sessionId}`, page.url()).href)
  await page.getByRole('button', { name: 'How full this conversation is' }).click()
  await page.getByText('16,000 tokens').waitFor()
})

test('a message that is edited while it is answered stops the answer, and the novel keeps what was written', async () => {
  takes = 32_000
  const { page } = program
  const { projectId, sessionId, chapterId } = await program.ask(async (api, url) => {
    const connection = { type: 'custom', baseUrl: url, apiKey: 'any', defaultModel: 'm' } as const
    await api.createModelProvider({ name: 'Latest', ...connection })
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const session = await api.createAiAssistantSession({ scopeType: 'project', projectId: id })
    await api.setAgentSettings({ sessionId: session.id, approvalMode: 'auto' })
    await api.createChapter({ projectId: id, title: 'Ebb' })
    // The second chapter has the same title, and its id is the one kept for the checks at the end.
    const latest = await api.createChapter({ projectId: id, title: 'Ebb' })
    return { projectId: id, sessionId: session.id, chapterId: latest.id }
  }, server.url)
  await writeChapter(program, chapterId, 'It rains.')
  await page.goto(new URL(`#/ai-assistant?session=${sessionId}`, page.url()).href)
  const field = page.getByRole('textbox', { name: 'Message to the assistant' })
  const log = page.getByRole('log', { name: 'Conversation' })
  const ask = async (text: string, ...answers: Answer[]) => {
    // `next` is shared by successive requests, so it is filled only when the answer before has
    // ended.
    await untilAnswered(page)
    next = answers
    await field.fill(text)
    await page.keyboard.press('Enter')
  }
  await ask('First', { text: ['One.'] })
  await log.getByText('One.').waitFor()
  await ask('Second', { text: ['Two.'] })
  await log.getByText('Two.').waitFor()
  const rules = { kind: 'project-rules', content: 'No dreams.' }
  // The rules are written by a finished call, then a long answer keeps the run going. The edit
  // must stop the answer but not take back the rules.
  await ask(
    'Third',
    { calls: [{ name: 'replace_document', args: rules }] },
    { text: ['It is ', ...Array<string>(600).fill('done ')], pauseMs: 100 },
  )
  await log.getByText('It is').waitFor()

  // Two chapters are called so. Like any other message, the edited one means the latest.
  const chapter = { kind: 'chapter', name: 'Ebb', filter: { number: 2 } }
  const edits = [{ oldText: 'rains', newText: 'snows' }]
  // "It is" is on the screen, so both answers of the third message have been handed out and none
  // is lost by this.
  next = [
    { calls: [{ name: 'read_document', args: chapter }] },
    { calls: [{ name: 'edit_document', args: { ...chapter, edits } }] },
    { text: ['Anew.'] },
  ]
  await log.getByText('Third').hover()
  await log.getByRole('button', { name: 'Edit this message' }).last().click()
  await log.getByText('1 answer goes').waitFor()
  await log.getByRole('textbox', { name: 'Edited message' }).fill('Third, again')
  await page.keyboard.press('Control+Enter')
  await log.getByText('Anew.').waitFor()
  // `Third$` matches the old message but not "Third, again", so the count covers both the old
  // message and its broken-off answer.
  expect(await log.getByText(/It is|Third$/).count()).toBe(0)
  const kept = await program.ask((api, id) => api.getProjectInstructions(id), projectId)
  expect(kept?.content).toBe('No dreams.')
  const latest = await program.ask((api, id) => api.getChapter({ id }), chapterId)
  expect(latest?.plainText).toContain('It snows.')
})
