// What it costs an author that an answer is stored before they see it.

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { chat } from '@tanstack/ai'
import { OpenAIChatCompletionsTextAdapter } from '@tanstack/ai-openai'
import OpenAI from 'openai'
import { z } from 'zod'
import { startModelServer } from '../../../backend/models/index.ts'
import { DiagnosticCaptureControl } from '../../../main/assistant/diagnostics/control.ts'
import { assistantSubsystem } from '../../../main/assistant/index.ts'
import { askAsPage } from '../../../main/ipc/ask-as-page.ts'
import { setPushTargets } from '../../../main/ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../../../main/models/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  localDataPaths,
  resetAccountCaches,
} from '../../../main/runtime/index.ts'
import { defineTool, registerTools } from '../../../main/tools/index.ts'
import type { PushedEvent } from '../../../shared/assistant/index.ts'
import { median } from '../figures.mjs'

export const programs = ['backend/models/command.ts']

/**
 * Sixty copies outlast the demand at one request for each message. The long model gets 32: two
 * comparisons, each of eight rounds with two requests. The slow one gets 16 from the first-word
 * comparison and 32 from measureLongPast, so 48. A further comparison on either model has to fit
 * into what is left.
 */
const always = (answer: object) => Array.from({ length: 60 }, () => answer)

/**
 * The single listener that stands for the page. heardOf replaces it, so two waits can't overlap:
 * the earlier promise would stay pending for good. Whoever sends messages here therefore awaits
 * one before starting the next.
 */
let heard: (event: PushedEvent) => void = () => {}

/** Each figure is the program's time divided by that of the bare framework or request, in turns. */
export async function run(modelProgram: string) {
  const folder = mkdtempSync(join(tmpdir(), 'bench-answers-'))
  const models: ChildProcess[] = []
  /** Says these, one after the other, in a process of its own: a model never takes the program's time. Answers its address. */
  const startModel = async (answers: readonly object[]) => {
    // The number of models started so far keeps the names apart, script-0.json, then
    // script-1.json. Nothing is awaited between here and the push below, so even calls made
    // together would not share a name.
    const script = join(folder, `script-${models.length}.json`)
    writeFileSync(script, JSON.stringify({ answers }))
    const model = spawn(process.execPath, [modelProgram, script], { stdio: ['ignore', 'pipe', 'inherit'] })
    // Noted before its address is awaited, so the cleanup in run also kills a model that never
    // reported one.
    models.push(model)
    const [line] = await once(model.stdout, 'data')
    return String(line).trim()
  }
  configureDataProfile(false, folder)
  accountRuntime.select('author')
  // Sealing is no more than a change from text to bytes and back, so the provider's key comes out
  // as it went in.
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  // The one page. It hands what comes on the assistant's channel to whichever listener is set at
  // that moment and drops the rest.
  setPushTargets(() => [
    { push: (channel, payload) => channel === 'aiAssistantStream' && heard(payload as PushedEvent) },
  ])
  const database = new LocalDatabase(join(folder, 'app.sqlite'))
  modelsSubsystem.registerProviderHandlers!(() => database)
  assistantSubsystem.registerAiAssistantHandlers!(() => database)
  try {
    // Each piece has three characters, so the whole answer comes to 30,000 characters in 10,000
    // pieces.
    const long = await startModel(always({ text: Array.from({ length: 10_000 }, () => '雨停了') }))
    const slow = await startModel(always({ text: ['雨', '停了'], pauseMs: 500 }))
    return [
      {
        name: 'an answer of 10,000 pieces, stored and pushed / read by the framework alone',
        ratio: await compare(7, {
          ours: () => sendAndWait(long, 'completed'),
          bare: () => readByFrameworkAlone(long),
        }),
        target: 2,
      },
      {
        name: 'an answer of 10,000 pieces in a conversation that is recorded / in another',
        ratio: await compare(7, {
          // The recorded conversation is made while the arguments are evaluated, before
          // sendAndWait starts its clock. Switching the recording on is therefore not in the
          // figure.
          ours: async () => sendAndWait(long, 'completed', await recordedSession()),
          bare: () => sendAndWait(long, 'completed'),
        }),
        target: 1.2,
      },
      {
        name: 'from sending a message to its first word / that request alone',
        ratio: await compare(7, {
          ours: () => sendAndWait(slow, 'text_snapshot'),
          bare: () => firstBytes(slow),
        }),
        target: 1.15,
      },
      {
        name: 'pause between two requests, at step 50 / at step 5',
        ratio: await compareLatePauses(),
        target: 1.5,
      },
      {
        name: 'opening a conversation of 300 answers / of 20',
        ratio: await compareOpenings(),
        target: 1.5,
      },
      ...(await measureLongPast(slow, startModel)),
    ]
  } finally {
    // Some measurements return at the first word, and a failure can come at any time, so runs may
    // still be writing. They are ended while the database is open, and the folder goes last, after
    // everything that uses files in it.
    await assistantSubsystem.abortAndFlushAllRuns!()
    database.close()
    for (const model of models) model.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * Provider ids by address. The first message to an address creates its provider, later ones reuse
 * it.
 */
const providers = new Map<string, string>()

/** A message, in a conversation of its own if none is named, until a page has heard of that event. */
async function sendAndWait(baseUrl: string, eventType: string, known?: string): Promise<number> {
  if (!providers.has(baseUrl)) {
    const provider = { name: 'Mine', type: 'custom', baseUrl, apiKey: 'k', defaultModel: 'm' } as const
    providers.set(baseUrl, (await askAsPage('modelProviderCreate', provider)).id)
  }
  const sessionId = known ?? (await createSession())
  const model = { providerId: providers.get(baseUrl)!, modelId: 'm' }
  // Provider and conversation exist by now, so the time covers the request to create the run and
  // what follows. compare counts this returned time and not how long the whole call took.
  const began = performance.now()
  // Listening starts before the message is sent, because the event may be pushed before the
  // request below has returned.
  const arrived = heardOf(sessionId, eventType)
  const userMessageId = crypto.randomUUID()
  await askAsPage('aiAssistantRunCreate', { sessionId, userMessageId, content: '讲个故事', model })
  return (await arrived) - began
}

const createSession = async () => (await askAsPage('aiAssistantCreateSession', { scopeType: 'global' })).id

async function recordedSession(): Promise<string> {
  const sessionId = await createSession()
  // One minute, and for this conversation alone. Each round makes a new one, so a recording still
  // open from an earlier round does not touch the next.
  const recording = { sessionId, durationMs: 60_000, includeChildren: true }
  await new DiagnosticCaptureControl(localDataPaths()).enable(recording)
  return sessionId
}

/** When a page next hears of such an event. */
const heardOf = (sessionId: string, eventType: string) =>
  new Promise<number>((resolve) => {
    heard = (pushed) => {
      const isIt = pushed.sessionId === sessionId && pushed.type === 'journal'
      // The moment is taken as the push arrives, so it doesn't matter how late the waiting code
      // gets its turn. The listener stays set afterwards, but a second event of the kind changes
      // nothing, since the promise is already settled.
      if (isIt && pushed.event.eventType === eventType) resolve(performance.now())
    }
  })

/** The model looks something up in each step; its server notes when a request came and when it was answered. */
async function compareLatePauses(): Promise<number> {
  const model = await startModelServer({
    answers(messages) {
      // Each finished step leaves one tool result in the conversation, so their number is the
      // step: 0 in the first request, 52 in the last. That makes 52 requests answered with a call
      // and a 53rd answered with the closing text.
      const step = messages.filter(({ role }) => role === 'tool').length
      const calls = [{ name: 'search_product_guide', args: { query: `章节 ${step}` } }]
      return step < 52 ? { text: ['我再查一处。'], calls } : { text: ['好了。'] }
    },
  })
  const pauses = { early: [] as number[], late: [] as number[] }
  for (let round = 0; round < 5; round++) {
    // The server keeps the requests of all rounds in one list. What came before this round is cut
    // off, so that an index below is a step again.
    const asked = model.requests.length
    await sendAndWait(model.url, 'completed')
    const requests = model.requests.slice(asked)
    // The time the program itself takes between the end of one answer and its next request, which
    // includes running the tool. It looks one request back, so the step must be at least 1.
    const before = (step: number) => requests[step]!.arrivedAt - requests[step - 1]!.answeredAt!
    if (round === 0) continue
    // Three neighbouring steps from each of the four counted rounds give twelve pauses on either
    // side. Step 51 is still a pause between two calls, as the closing text answers step 52.
    pauses.early.push(...[4, 5, 6].map(before))
    pauses.late.push(...[49, 50, 51].map(before))
  }
  await model.close()
  return median(pauses.late) / median(pauses.early)
}

/** Both are filled by real runs; a page asks for what it shows first. */
async function compareOpenings(): Promise<number> {
  const model = await startModelServer({ answers: () => ({ text: ['雨停了。'.repeat(200)] }) })
  const filled = async (answers: number) => {
    const id = await createSession()
    // One message after the other in the same conversation, each awaited to its end. An answer has
    // 800 characters, so 300 of them make 240,000 and 20 make 16,000.
    for (let count = 0; count < answers; count++) await sendAndWait(model.url, 'completed', id)
    return id
  }
  // The two are filled in turn and not together, since there is one listener for all
  // conversations.
  const [long, short] = [await filled(300), await filled(20)]
  await model.close()
  const open = async (threadId: string) => {
    const began = performance.now()
    await askAsPage('aiAssistantChatHydrate', { threadId })
    return performance.now() - began
  }
  return compare(30, { ours: () => open(long), bare: () => open(short) })
}

registerTools(async () => ({
  read_file: () =>
    defineTool({
      description: 'Reads a page.',
      input: z.object({ page: z.number() }),
      // A result has 810 characters of text, so the 1,500 results of the long conversation hold
      // about 1.2 million.
      run: ({ page }) => ({ page, text: '雨停了，灯还亮着。'.repeat(90) }),
    }),
}))

/** Beyond this a key or a click is felt to wait. */
const LONG_STALL_MS = 50

/**
 * The first message after a start, when nothing of the conversation is in memory. With 1,500 results it holds as much as
 * models read that take a million tokens.
 */
async function measureLongPast(slow: string, startModel: (answers: readonly object[]) => Promise<string>) {
  // 101 answers of 15 calls each. The pages run from 0 to 1514 without a repeat: answer 2, call 3
  // asks for page 33.
  const lookUps = Array.from({ length: 101 }, (_, answer) => ({
    calls: Array.from({ length: 15 }, (_, call) => ({
      name: 'read_file',
      args: { page: answer * 15 + call },
    })),
  }))
  const end = { text: ['读完了。'] }
  // Run 3 takes the answers 30 to 39 and then the closing text. Ten runs of ten answers with 15
  // calls make the 1,500 results.
  const runs = Array.from({ length: 10 }, (_, run) => [...lookUps.slice(run * 10, run * 10 + 10), end])
  // The model gives its answers strictly in this order, whoever asks. The short conversation has
  // the first two, so the loop below must send to it before the long one, or the 15 results would
  // land in the wrong place.
  const reader = await startModel([lookUps[100]!, end, ...runs.flat()])
  const [short, long] = [await createSession(), await createSession()]
  for (const sessionId of [short, ...runs.map(() => long)]) await sendAndWait(reader, 'completed', sessionId)

  const delay = monitorEventLoopDelay({ resolution: 1 })
  const stalls: number[] = []
  const send = async (sessionId: string) => {
    // Every message, in the warm-up round too, starts without what the one before it left in the
    // caches. This happens before the clock in sendAndWait starts.
    resetAccountCaches()
    // The histogram keeps its maximum until it is reset, so without this a stall from an earlier
    // message would be counted again.
    delay.reset()
    delay.enable()
    const time = await sendAndWait(slow, 'text_snapshot', sessionId)
    delay.disable()
    // The histogram counts in nanoseconds, hence the division to get milliseconds. All 16 rounds
    // end up here, also the one that compare leaves out of its ratio.
    if (sessionId === long) stalls.push(delay.max / 1e6)
    // The rest of the answer is awaited so that the next message doesn't meet a run still going.
    // The listener is set after the first word, which works because the model still has part of
    // its answer to give then.
    await heardOf(sessionId, 'completed')
    return time
  }
  const ratio = await compare(15, { ours: () => send(long), bare: () => send(short) })
  if (process.env.VERBOSE) console.error({ stalls })
  return [
    { name: 'from sending a message to its first word, after 1,500 long results / 15', ratio, target: 1.2 },
    {
      name: `the longest stall of that, in units of ${LONG_STALL_MS} ms`,
      ratio: median(stalls) / LONG_STALL_MS,
      target: 1,
    },
  ]
}

async function readByFrameworkAlone(baseURL: string): Promise<number> {
  const began = performance.now()
  const adapter = new OpenAIChatCompletionsTextAdapter({ apiKey: 'k', baseURL }, 'gpt-4o')
  // The empty body reads the stream to its end, which is all the work that is compared.
  for await (const _ of chat({ adapter, messages: [{ role: 'user', content: '讲个故事' }], debug: false }));
  return performance.now() - began
}

async function firstBytes(baseURL: string): Promise<number> {
  const began = performance.now()
  const client = new OpenAI({ apiKey: 'k', baseURL, logLevel: 'off' })
  const stream = await client.chat.completions.create({
    model: 'm',
    messages: [{ role: 'user', content: '讲个故事' }],
    stream: true,
  })
  // Events without text, such as one that just names the role, are passed over. Leaving the loop
  // ends the stream, so the rest of the answer is not waited for.
  for await (const event of stream) if (event.choices[0]?.delta.content) break
  return performance.now() - began
}

/** In turns, the first of each not counted; the medians' ratio. */
async function compare(
  rounds: number,
  tasks: Record<'ours' | 'bare', () => Promise<number>>,
): Promise<number> {
  const times = { ours: [] as number[], bare: [] as number[] }
  // Round 0 runs both tasks but is thrown away, so 7 rounds mean eight runs of each and the median
  // of seven times. Taking turns spreads a slow spell of the machine over both sides.
  for (let round = 0; round <= rounds; round++)
    for (const name of ['bare', 'ours'] as const) {
      const time = await tasks[name]()
      if (round > 0) times[name].push(time)
    }
  return median(times.ours) / median(times.bare)
}
