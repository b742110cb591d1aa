/*
 * Kills the program while the model is still being asked for a conversation's title, and checks
 * that the next start asks again and stores it. The server keeps its list of titles across the
 * kill, so the first try gets the one that hangs and the second gets "Tides".
 */
import { afterAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let server: ModelServer | undefined
afterAll(async () => {
  await computer.dispose()
  await server?.close()
})

test('killed while it looks for the name of a conversation, the program finds it after its next start', async () => {
  server = await startModelServer({
    answers: () => ({ text: ['Fine.'] }),
    titles: [{ text: ['Never'], pauseMs: 60_000 }, 'Tides'],
  })
  const { requests, url } = server
  let program = await computer.startWithWindows()
  await program.ask(async (api, baseUrl) => {
    const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm' } as const
    const { id: providerId } = await api.createModelProvider({ ...provider, baseUrl })
    const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'global' })
    const message = { userMessageId: crypto.randomUUID(), content: 'Who keeps the light?' }
    await api.createAiAssistantRun({ sessionId, ...message, model: { providerId, modelId: 'm' } })
  }, url)
  // One for the answer, one for the name.
  await expect.poll(() => requests.length).toBe(2)
  // Both requests have arrived by now, and the title pauses for a minute, so the kill falls before
  // "Never" is complete.
  await program.kill()
  program = await computer.startWithWindows()
  const titles = () =>
    program.ask(async (api) =>
      (await api.listAiAssistantSessions({ scopeType: 'global' })).map(({ title }) => title),
    )
  // Nothing is sent after the restart: the program has to take up the search by itself.
  await expect.poll(titles).toEqual(['Tides'])
})
