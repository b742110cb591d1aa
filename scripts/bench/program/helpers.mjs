// How soon an author's words are safe while three helpers write other chapters: from a key in the running program to "Saved",
// beside the same without them.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { quantile } from '../figures.mjs'

const ROUNDS = 6
const KEYS = 25
const HELPERS = [1, 2, 3]
const TASK = 'Write all three'
const briefOf = (number) => `Write chapter ${number} now`

const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module

export async function run() {
  const { Computer } = await load('e2e/program.ts')
  const { openWritingRoom } = await load('e2e/writing-room.ts')
  const { callOf, resultOf, startModelServer } = await load('backend/models/index.ts')
  const chapter = (number) => resultOf(`list_chapters.items.${number - 1}.ref`)
  const sendOut = (number) => ({
    name: 'spawn_subagent',
    args: { instructions: briefOf(number), chapterId: chapter(number) },
  })
  const steps = [
    callOf('list_chapters', {}),
    callOf('read_scene_state', { chapter: chapter(1) }),
    callOf('manage_chapter_plans', {
      action: 'replace',
      chapters: HELPERS.map((number) => ({ chapter: chapter(number), beats: ['She waits'] })),
    }),
    { calls: HELPERS.map(sendOut) },
    callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
  ]
  /** Goes on for longer than anything is measured. */
  const content = 'The tide went out, and nobody came. '.repeat(1000)
  const writes = { ...callOf('write_planned_chapter', { mode: 'replace', content }), pauseMs: 25 }
  let writing = 0
  const server = await startModelServer({
    answers(messages) {
      const told = messages.filter(({ role }) => role === 'user').map((one) => JSON.stringify(one.content))
      if (!told.some((text) => text.includes(TASK))) {
        writing++
        return writes
      }
      return steps[messages.filter(({ role }) => role === 'assistant').length] ?? { text: ['Done.'] }
    },
  })
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const given = await program.ask(writeNovel, { baseUrl: server.url, chapters: [...HELPERS, 4] })
    const { page } = program
    await page.reload()
    await openWritingRoom(page, 'Keys')
    await page.getByRole('button', { name: /Chapter 4$/ }).click()
    await page.getByRole('heading', { name: 'Chapter 4' }).waitFor()
    const prose = page.locator('[data-chapter-prose][contenteditable=true]')
    await prose.click()
    await page.keyboard.type('She waits. ')
    // Past the end of the prose lies the footer, which says what is saved.
    await page.mouse.wheel(0, 400)
    await page.getByText(/^Saved \d/).waitFor()
    await page.evaluate(noteSaves)

    const times = { alone: [], beside: [] }
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      const alone = await timeSaves(page)
      writing = 0
      const run = await program.ask(sendHelpers, { ...given, content: TASK })
      while (writing < HELPERS.length) await new Promise((next) => setTimeout(next, 20))
      const beside = await timeSaves(page)
      await program.ask(stopHelpers, run)
      if (round === 0) continue
      times.alone.push(...alone)
      times.beside.push(...beside)
    }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'helpers: from a key to "Saved" (p95), while three write / none',
        ratio: quantile(times.beside, 0.95) / quantile(times.alone, 0.95),
        target: 1.5,
      },
    ]
  } finally {
    await computer.dispose()
    await server.close()
  }
}

/** Milliseconds from each key until all is saved. */
async function timeSaves(page) {
  await page.evaluate(() => (window.saves = []))
  for (let key = 1; key <= KEYS; key++) {
    await page.keyboard.press('m')
    await page.waitForFunction((count) => window.saves.length === count, key)
    await page.waitForTimeout(60)
  }
  return await page.evaluate(() => window.saves)
}

/** Runs in the page: each key first makes the footer say that something is not saved yet. */
function noteSaves() {
  let pressedAt
  let isUnsaved = false
  const look = () => {
    const isSaved = /Saved \d/.test(document.querySelector('footer').textContent)
    if (isSaved && isUnsaved && pressedAt !== undefined) {
      window.saves.push(performance.now() - pressedAt)
      pressedAt = undefined
    }
    isUnsaved = !isSaved
  }
  addEventListener('keydown', ({ timeStamp }) => (pressedAt = timeStamp), true)
  new MutationObserver(look).observe(document.body, { subtree: true, childList: true, characterData: true })
}

/** Runs in the page, as the next two do. */
async function writeNovel(api, { baseUrl, chapters }) {
  const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm', baseUrl }
  const { id: providerId } = await api.createModelProvider(provider)
  const { id: projectId } = await api.createProject({ title: 'Keys', language: 'en-US' })
  for (const number of chapters) await api.createChapter({ projectId, title: `Chapter ${number}` })
  return { projectId, model: { providerId, modelId: 'm' } }
}

async function sendHelpers(api, { projectId, model, content }) {
  const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'project', projectId })
  await api.setAgentSettings({ sessionId, approvalMode: 'auto' })
  const userMessageId = crypto.randomUUID()
  const { runId } = await api.createAiAssistantRun({ sessionId, userMessageId, content, model })
  return { sessionId, runId }
}

/** They end with the run that has sent them out. */
async function stopHelpers(api, run) {
  await api.stopAiAssistantRun(run)
  const isOver = async () =>
    (await api.listSubagents({ parentSessionId: run.sessionId })).every(
      ({ status }) => status === 'cancelled',
    )
  while (!(await isOver())) await new Promise((next) => setTimeout(next, 20))
}
