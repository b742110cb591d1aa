// How soon a version of a selected passage is asked for: from the click in the running program to the request at the model, in
// a novel of 5,000 assets beside one of 50.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 15
const MANY = 5000
const FEW = 50
const PASSAGE = '第7号和第30号在码头等船，灯塔的光像一只迟疑的手。'

const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module

export async function run() {
  const { Computer } = await load('e2e/program.ts')
  const { openWritingRoom } = await load('e2e/writing-room.ts')
  const { startModelServer } = await load('backend/models/index.ts')
  const server = await startModelServer({ answers: () => ({ text: ['灯光扫回来。'] }) })
  const computers = new Map([MANY, FEW].map((count) => [count, new Computer()]))
  try {
    const pages = new Map()
    for (const [count, computer] of computers) {
      const program = await computer.start()
      await program.signIn('lin')
      await program.ask(writeNovel, { count, baseUrl: server.url })
      const { page } = program
      await page.reload()
      await openWritingRoom(page, '潮汐')
      await page.locator('[data-chapter-prose][contenteditable=true]').click()
      await page.keyboard.type(`${PASSAGE}\n她蹲下去。`)
      pages.set(count, page)
    }

    /** Milliseconds from the click to the request. */
    async function rewrite(page) {
      await page.locator('[data-chapter-prose]').getByText(PASSAGE).click({ clickCount: 3 })
      await page.getByRole('button', { name: 'Polish' }).click()
      const send = page.getByRole('button', { name: 'Rewrite', exact: true })
      // What the page still does for the selection is another matter.
      await page.waitForTimeout(300)
      const asked = server.requests.length
      const clickedAt = await send.evaluate((button) => {
        const at = performance.timeOrigin + performance.now()
        button.click()
        return at
      })
      while (server.requests.length === asked) await new Promise((next) => setTimeout(next, 2))
      const versions = page.getByRole('region', { name: 'Rewritten versions' })
      await versions.getByRole('button', { name: 'Use this version' }).waitFor()
      await versions.getByRole('button', { name: 'Discard' }).click()
      await versions.waitFor({ state: 'detached' })
      return performance.timeOrigin + server.requests[asked].arrivedAt - clickedAt
    }
    const times = new Map([MANY, FEW].map((count) => [count, []]))
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++)
      for (const [count, page] of pages) {
        const time = await rewrite(page)
        if (round > 0) times.get(count).push(time)
      }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'rewriting: from the click to the first request, 5,000 assets / 50',
        ratio: median(times.get(MANY)) / median(times.get(FEW)),
        target: 4,
      },
    ]
  } finally {
    for (const computer of computers.values()) await computer.dispose()
    await server.close()
  }
}

/** Runs in the page. */
async function writeNovel(api, { count, baseUrl }) {
  const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm', baseUrl }
  await api.createModelProvider(provider)
  const { id: projectId } = await api.createProject({ title: '潮汐', language: 'zh-CN' })
  await api.createChapter({ projectId, title: '退潮' })
  for (let number = 1; number <= count; number++)
    await api.createAsset({
      projectId,
      scope: 'project',
      type: 'character',
      name: `第${number}号`,
      coreSetting: '在码头等船的人。',
      tags: [],
      importance: 3,
    })
}
