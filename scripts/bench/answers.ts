/*
 * Measures the assistant against bare alternatives: a long answer, the wait for a first word, and
 * late steps of a run against early ones. Requests go through `answerRequest` as a page's would,
 * and what is pushed back reaches the one listener in `heard`, so messages have to be sent one
 * after another. The account, the key sealing, the push target and the handlers are set up before
 * the first request.
 */
import { join } from 'node:path'
import { chat } from '@tanstack/ai'
import { OpenAIChatCompletionsTextAdapter } from '@tanstack/ai-openai'
import OpenAI from 'openai'
import { assistantSubsystem } from '../../main/assistant/index.ts'
import { answerRequest, setPushTargets } from '../../main/ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../../main/models/index.ts'
import { accountRuntime, LocalDatabase } from '../../main/runtime/index.ts'
import '../../main/tools/index.ts'
import type { PushedEvent } from '../../shared/assistant/index.ts'
import type { RequestInput, RequestKey, RequestResult } from '../../shared/requests/index.ts'

interface Surroundings {
  folder: string
  /** Answers the address of a model that always says this. */
  startModel: (answer: object) => Promise<string>
}

/**
 * Stands in the request's url and is passed beside it as well, so the two agree. Names under
 * `.invalid` are reserved and never resolve.
 */
const ORIGIN = 'https://pages.invalid'
const page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }

/**
 * The push target is set once but reads this variable at each push, so a new listener takes over
 * by assignment.
 */
let heard: (event: PushedEvent) => void = () => {}

/**
 * The generation is read at each call, so it is the one that holds after `select`.
 */
async function ask<K extends RequestKey>(channel: K, input?: RequestInput<K>): Promise<RequestResult<K>> {
  const args = [{ accountGeneration: accountRuntime.generation }, input]
  return (await answerRequest({ channel, args, url: `${ORIGIN}/`, page }, ORIGIN)) as RequestResult<K>
}

/** Each figure is the program's time divided by that of the bare framework or request, in turns. */
export async function measureAnswers({ folder, startModel }: Surroundings) {
  accountRuntime.select('author')
  // Only turns the text into bytes and back, without encrypting it.
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  setPushTargets(() => [
    { push: (channel, payload) => channel === 'aiAssistantStream' && heard(payload as PushedEvent) },
  ])
  const database = new LocalDatabase(join(folder, 'app.sqlite'))
  modelsSubsystem.registerProviderHandlers!(() => database)
  assistantSubsystem.registerAiAssistantHandlers!(() => database)
  try {
    const long = await startModel({ text: Array.from({ length: 10_000 }, () => '雨停了') })
    const slow = await startModel({ text: ['雨', '停了'], pauseMs: 500 })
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
        name: 'from sending a message to its first word / that request alone',
        ratio: await compare(7, {
          ours: () => sendAndWait(slow, 'text_snapshot'),
          bare: () => firstBytes(slow),
        }),
        target: 1.15,
      },
      { name: 'a step of a run, the 50th / the 5th', ratio: await compareSteps(startModel), target: 1.5 },
    ]
  } finally {
    // A wait for `text_snapshot` ends while its run may still be going on, so runs are ended
    // before the database under them is closed.
    await assistantSubsystem.abortAndFlushAllRuns!()
    database.close()
  }
}

/** A run that looks something up again and again; steps are told apart by what each of their answers took. */
async function compareSteps(startModel: Surroundings['startModel']): Promise<number> {
  // The model gives these same calls in each answer, so no answer ends the run; the wait is for
  // `error` instead.
  const calls = ['goal', 'chapter'].map((query) => ({ name: 'search_product_guide', args: { query } }))
  const early: number[] = []
  const late: number[] = []
  for (let round = 0; round < 3; round++) {
    const times: number[] = []
    await sendAndWait(await startModel({ text: ['我查一下。'], calls }), 'error', (eventType) => {
      if (eventType === 'usage') times.push(performance.now())
    })
    // Gaps between neighbouring `usage` events: times 10, 14, 19 give 4 and 5. The slices take the
    // 3rd to 7th gap and the 48th to 52nd, five around the 5th and five around the 50th, which
    // needs at least 53 events.
    const steps = times.slice(1).map((time, index) => time - times[index]!)
    early.push(...steps.slice(2, 7))
    late.push(...steps.slice(47, 52))
  }
  return median(late) / median(early)
}

/**
 * Ids by the model's address, so that repeated rounds use one provider for each model.
 */
const providers = new Map<string, string>()

/** A message in a conversation of its own, until a page has heard of that event. */
async function sendAndWait(
  baseUrl: string,
  eventType: string,
  onEvent?: (eventType: string) => void,
): Promise<number> {
  if (!providers.has(baseUrl)) {
    const provider = { name: 'Mine', type: 'custom', baseUrl, apiKey: 'k', defaultModel: 'm' } as const
    providers.set(baseUrl, (await ask('modelProviderCreate', provider)).id)
  }
  const session = await ask('aiAssistantCreateSession', { scopeType: 'global' })
  const model = { providerId: providers.get(baseUrl)!, modelId: 'm' }
  // The clock starts after the provider and the session exist, so neither is part of the figure.
  const began = performance.now()
  const arrived = new Promise<number>((resolve) => {
    // Listens before the run is asked for, or early events would be missed. The session is
    // compared because an earlier run may still be pushing.
    heard = (pushed) => {
      if (pushed.sessionId !== session.id || pushed.type !== 'journal') return
      onEvent?.(pushed.event.eventType)
      if (pushed.event.eventType === eventType) resolve(performance.now() - began)
    }
  })
  const userMessageId = crypto.randomUUID()
  await ask('aiAssistantRunCreate', { sessionId: session.id, userMessageId, content: '讲个故事', model })
  // May be settled already, as events can come before the request is answered. The time was taken
  // in the listener, so this order adds nothing to it.
  return arrived
}

/**
 * The loop's body is empty: going through the stream is the work that is measured.
 */
async function readByFrameworkAlone(baseURL: string): Promise<number> {
  const began = performance.now()
  const adapter = new OpenAIChatCompletionsTextAdapter({ apiKey: 'k', baseURL }, 'gpt-4o')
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
  // Events without text, such as one that has only a role, don't count as the first word.
  for await (const event of stream) if (event.choices[0]?.delta.content) break
  return performance.now() - began
}

/** In turns, the first of each not counted; the medians' ratio. */
async function compare(
  rounds: number,
  tasks: Record<'ours' | 'bare', () => Promise<number>>,
): Promise<number> {
  const times = { ours: [] as number[], bare: [] as number[] }
  // Seven rounds make eight turns, of which round 0 is dropped. Both tasks run in each round, so a
  // machine that slows down slows both.
  for (let round = 0; round <= rounds; round++)
    for (const name of ['bare', 'ours'] as const) {
      const time = await tasks[name]()
      if (round > 0) times[name].push(time)
    }
  return median(times.ours) / median(times.bare)
}

/**
 * Seven values answer the one at index 3; of an even number, the upper of the middle two.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!
