import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type ChatMessage, startModelServer } from '../../backend/models/index.ts'
import type { PushedEvent } from '../../shared/assistant/index.ts'
import { Victim } from './victim-process.ts'
import { chance } from './writers.ts'

const CONVERSATION_ROUNDS = 10
const LONGEST_ROUND_MS = 700
const FIRST_WORD_TIMEOUT_MS = 60_000
const FIRST = 0x4e00

/**
 * Kills the program while an answer streams, and lets it go on after the next start. The model counts, one character
 * for each number, and goes on from the last one that it was told: whatever was lost or said twice shows in the count.
 * Answers how many characters were shown.
 */
export async function proveThatKilledAnswersGoOn(script: string, kills: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const model = await startModelServer({
    answers: (messages) => ({ text: countFrom(numbersIn(messages).length), pauseMs: 2 }),
  })
  let victim = await Victim.start(script, folder)
  let sessionId = ''
  let runId = ''
  let total = 0
  try {
    const provider = { name: 'Counts', type: 'custom', baseUrl: model.url, apiKey: 'k' } as const
    const { id: providerId } = await victim.request('1', 'modelProviderCreate', {
      ...provider,
      defaultModel: 'm',
    })
    for (let round = 0; round < kills; round++) {
      const shown = listen(victim)
      if (round % CONVERSATION_ROUNDS === 0) {
        sessionId = (await victim.request('1', 'aiAssistantCreateSession', { scopeType: 'global' })).id
        const message = { sessionId, userMessageId: crypto.randomUUID(), content: 'Count.' }
        const choice = { model: { providerId, modelId: 'm' } }
        runId = (await victim.request('1', 'aiAssistantRunCreate', { ...message, ...choice })).runId
      } else {
        const source = { sessionId, sourceRunId: runId }
        runId = (await victim.request('1', 'aiAssistantRunContinue', source)).runId
      }
      // Some rounds end at any moment, also before the first word; on a busy machine that would be all of them.
      if (round % 5 !== 4) await firstWord(shown)
      await delay(chance(LONGEST_ROUND_MS))
      await victim.kill()
      victim = await Victim.start(script, folder)
      const { messages } = await victim.request('1', 'aiAssistantChatHydrate', { threadId: sessionId })
      const kept = messages
        .filter(({ role }) => role === 'assistant')
        .flatMap(({ parts }) => parts.map((part) => (part.type === 'text' ? part.content : '')))
        .join('')
      const fault = faultOf(kept, shown)
      if (fault) throw new Error(`after kill ${round + 1}, ${fault}`)
      total += [...shown.values()].join('').length
    }
    return total
  } finally {
    await victim.kill()
    await model.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** What a window shows: the latest text of each segment. */
function listen(victim: Victim): ReadonlyMap<unknown, string> {
  const shown = new Map<unknown, string>()
  victim.listen('1', (channel, payload) => {
    const pushed = payload as PushedEvent
    if (channel !== 'aiAssistantStream' || pushed.type !== 'journal') return
    const { eventType, payload: said } = pushed.event
    if (eventType === 'text_snapshot') shown.set(said.segmentId, String(said.text))
  })
  return shown
}

async function firstWord(shown: ReadonlyMap<unknown, string>): Promise<void> {
  const deadline = Date.now() + FIRST_WORD_TIMEOUT_MS
  while (shown.size === 0) {
    if (Date.now() > deadline) throw new Error('The answer never began.')
    await delay(5)
  }
}

function faultOf(kept: string, shown: ReadonlyMap<unknown, string>): string | undefined {
  const counted = countFrom(0, kept.length).join('')
  if (kept !== counted) return `the conversation reads "${kept}" instead of "${counted}"`
  const missing = [...shown.values()].find((text) => !kept.includes(text))
  return missing && `"${missing}" was shown and is not there`
}

const countFrom = (start: number, length = 2000): string[] =>
  Array.from({ length }, (_, index) => String.fromCodePoint(FIRST + start + index))

const numbersIn = (messages: readonly ChatMessage[]): string[] =>
  messages
    .filter(({ role }) => role === 'assistant')
    .flatMap(({ content }) => (typeof content === 'string' ? content.split('') : []))
    .filter((character) => character.codePointAt(0)! >= FIRST)
