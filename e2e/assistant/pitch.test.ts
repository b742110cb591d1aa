/*
 * Kills the program while a model is saving a two-part idea and checks that both parts end up
 * written, at version 1. The model server keeps no count of its own: it works out from the
 * messages of each request what hasn't been reported as saved, and asks for that again. So
 * whatever the program forgets to tell the model after a restart would come back as a second
 * write.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import { Computer, type Program } from '../program.ts'
import { seeThrough } from '../see-through.ts'

const IDEA = { premise: 'A ferry that never lands.', world: 'A delta without maps.' }

let computer: Computer
let program: Program
let server: ModelServer

/** Writes whatever it has not been told is saved. */
function unsaved(messages: readonly ChatMessage[]) {
  // Pairs a call with its answer by id. A call without an answer, or with one that doesn't report
  // a save, leaves its part open: if `premise` is confirmed and `world` isn't, `world` alone is
  // returned.
  const saved = messages.flatMap(({ tool_calls: calls = [] }) =>
    calls.flatMap(({ id, function: { arguments: args } }) => {
      const answer = messages.find((message) => message.tool_call_id === id)?.content
      return typeof answer === 'string' && /"saved":true|^Saved/.test(answer)
        ? [(JSON.parse(args) as { name: string }).name]
        : []
    }),
  )
  return Object.entries(IDEA).filter(([name]) => !saved.includes(name))
}

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  server = await startModelServer({
    answers(messages) {
      const calls = unsaved(messages).map(([name, content]) => ({
        name: 'replace_document',
        args: { kind: 'pitch-section', name, content },
      }))
      // Once nothing is open the model answers in words, which ends the exchange of calls.
      return calls.length ? { calls } : { text: ['Noted.'] }
    },
  })
  program = await computer.start()
})

afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

const send = (sessionId: string, url: string) =>
  program.ask(
    async (api, { id, baseUrl }) => {
      // Uses the first provider there is, and makes one if the list is empty, so repeated calls
      // don't pile up providers.
      const [known] = await api.listModelProviders()
      const mine = { name: 'Scripted', type: 'custom', apiKey: 'any', defaultModel: 'm' } as const
      const { id: providerId } = known ?? (await api.createModelProvider({ ...mine, baseUrl }))
      const model = { providerId, modelId: 'm' }
      const turn = { sessionId: id, userMessageId: crypto.randomUUID(), content: 'Go on.', language: 'en-US' }
      return (await api.createAiAssistantRun({ ...turn, model })).runId
    },
    { id: sessionId, baseUrl: url },
  )

test('an idea is written down once, however often the program dies over it', async () => {
  // Three delays before the kill, to hit the run at different points of its work.
  for (const waitMs of [0, 15, 60]) {
    const { id: sessionId } = await program.ask((api) =>
      api.createAiAssistantSession({ scopeType: 'global' }),
    )
    await send(sessionId, server.url)
    // Passed as a function because the callback puts a new program into the variable.
    await seeThrough(
      () => program,
      sessionId,
      async () => {
        await pause(waitMs)
        await program.kill()
        program = await computer.start()
      },
    )
    const brief = await program.ask((api, id) => api.getPitchBrief({ sessionId: id }), sessionId)
    // Sections without content are dropped, so what remains has to be the two parts in the order
    // of `IDEA`.
    const written = brief?.sections.filter(({ content }) => content).map(({ key, content }) => [key, content])
    expect(written).toEqual(Object.entries(IDEA))
    await send(sessionId, server.url)
    await seeThrough(() => program, sessionId)
    // A match such as `premise","version":1` ends in its digit, which `at(-1)` takes. `\W+` also
    // spans the backslashes that a second encoding puts before quotes.
    const index = JSON.stringify(server.requests.at(-1)!.messages).match(
      /premise\W+version\W+(\d)|world\W+version\W+(\d)/g,
    )
    expect(index?.map((entry) => entry.at(-1))).toEqual(['1', '1'])
    await program.ask((api, id) => api.deleteAiAssistantSession({ sessionId: id }), sessionId)
  }
})
