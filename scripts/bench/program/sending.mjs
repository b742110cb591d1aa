// How soon a message is on its way to the model: from the key in the running program to the request at the server, in a
// long conversation beside a short one.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'

const ROUNDS = 25
const TURNS = [10, 200]
const QUESTION = '讲个故事'

const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module

export async function run() {
  const { Computer } = await load('e2e/program.ts')
  const { startModelServer } = await load('backend/models/index.ts')
  const server = await startModelServer({ answers: () => ({ text: ['雨停了。'.repeat(150)] }) })
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const conversations = await program.ask(talk, { baseUrl: server.url, turns: TURNS, content: QUESTION })
    const { page } = program
    await page.evaluate(() => {
      const note = ({ key, timeStamp }) => {
        if (key === 'Enter') window.pressedAt = performance.timeOrigin + timeStamp
      }
      addEventListener('keydown', note, true)
    })

    /** Milliseconds from the key to the request. */
    async function send(sessionId) {
      await page.evaluate((id) => (location.hash = `#/ai-assistant?session=${id}`), sessionId)
      await page.getByRole('log').getByText(QUESTION).last().waitFor()
      await page.getByRole('textbox', { name: 'Message to the assistant' }).click()
      await page.keyboard.type('go on')
      // What the page still does for the conversation that it has just opened is another matter.
      await page.waitForTimeout(400)
      const asked = server.requests.length
      await page.keyboard.press('Enter')
      while (server.requests.length === asked) await new Promise((next) => setTimeout(next, 2))
      const pressedAt = await page.evaluate(() => window.pressedAt)
      await page.waitForTimeout(300)
      return performance.timeOrigin + server.requests.at(-1).arrivedAt - pressedAt
    }
    const times = TURNS.map(() => [])
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++)
      for (const [index, sessionId] of conversations.entries()) {
        const time = await send(sessionId)
        if (round > 0) times[index].push(time)
      }
    const [short, long] = times.map((values) => values.sort((one, other) => one - other)[ROUNDS >> 1])
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: `sending: from Enter to the request, after ${TURNS[1]} turns / after ${TURNS[0]}`,
        ratio: long / short,
        target: 1.2,
      },
    ]
  } finally {
    await computer.dispose()
    await server.close()
  }
}

/** Runs in the page: makes a conversation for each number of turns, and lets the model answer in it. */
async function talk(api, { baseUrl, turns, content }) {
  const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm', baseUrl }
  const model = { providerId: (await api.createModelProvider(provider)).id, modelId: 'm' }
  const isAnswered = async (sessionId) =>
    (await api.listAiAssistantRunSummaries()).find((run) => run.sessionId === sessionId).status ===
    'completed'
  const conversations = []
  for (const count of turns) {
    const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'global' })
    for (let turn = 0; turn < count; turn++) {
      await api.createAiAssistantRun({ sessionId, userMessageId: crypto.randomUUID(), content, model })
      while (!(await isAnswered(sessionId))) await new Promise((next) => setTimeout(next, 5))
    }
    conversations.push(sessionId)
  }
  return conversations
}
