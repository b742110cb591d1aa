// What the report beside a chapter costs whoever writes in it: from a key to "Saved", with the report open and without, late in
// a long novel whose story is known. The keys begin in the moment in which the report is read anew.

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { quantile } from '../figures.mjs'

const ROUNDS = 6
const KEYS = 40
/** A report is read so long after the news that the text of its chapter is stored. */
const REST_MS = 3000
const PARAGRAPHS = Array(100).fill('夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'.repeat(4))

const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module

export async function run() {
  const { Computer } = await load('e2e/program.ts')
  const { writeSettledNovel } = await load('scripts/bench/long-novel.ts')
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const names = readdirSync(computer.dataFolder, { recursive: true, encoding: 'utf8' })
    const file = names.find((name) => name.endsWith('app.sqlite'))
    const database = new Database(join(computer.dataFolder, file), { timeout: 10_000 })
    writeSettledNovel(database)
    database.close()
    const page = await openLastChapter(program)

    const times = { open: [], closed: [] }
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= 2 * ROUNDS + 1; round++) {
      const kind = round % 2 ? 'open' : 'closed'
      const isOpen = await page.getByRole('complementary', { name: 'Chapter report' }).isVisible()
      if (isOpen !== (kind === 'open')) await page.getByRole('button', { name: /^Chapter report/ }).click()
      await page.locator('[data-chapter-prose] p').last().click()
      await page.keyboard.press('End')
      const taken = await page.evaluate(timeSaves, { keys: KEYS, restMs: REST_MS })
      if (round > 1) times[kind].push(...taken)
    }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'chapter report: from a key to “Saved” (p95), open against closed',
        ratio: quantile(times.open, 0.95) / quantile(times.closed, 0.95),
        target: 1.1,
      },
    ]
  } finally {
    await computer.dispose()
  }
}

async function openLastChapter(program) {
  const { page } = program
  await program.ask(async (api) => {
    const [{ id: projectId }] = await api.listProjects()
    const { id: chapterId } = await api.createChapter({ projectId, title: '最后一章' })
    await api.updateProjectOpenState({ projectId, lastDestination: 'writing', lastOpenChapterId: chapterId })
  })
  await page.reload()
  await page.getByRole('link', { name: '潮' }).first().click()
  await page.getByRole('heading', { name: '最后一章' }).waitFor()
  const prose = page.locator('[data-chapter-prose][contenteditable=true]')
  await prose.click()
  await prose.evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, PARAGRAPHS.join('\n'))
  // Past the end of the prose lies the footer, which says what is saved.
  while (!(await page.getByText(/^Saved \d/).isVisible())) {
    await prose.hover()
    await page.mouse.wheel(0, 20_000)
    await page.waitForTimeout(50)
  }
  return page
}

/**
 * Runs in the page: milliseconds from each key until the footer says again that all is saved. The first one comes in the
 * moment in which an open report is read anew.
 */
async function timeSaves({ keys, restMs }) {
  const isSaved = () => /Saved \d/.test(document.querySelector('footer').textContent)
  const when = (holds) =>
    new Promise((resolve) => {
      const look = () => {
        if (!holds()) return
        observer.disconnect()
        resolve()
      }
      const observer = new MutationObserver(look)
      observer.observe(document.body, { childList: true, subtree: true, characterData: true })
      look()
    })
  const type = () => document.execCommand('insertText', false, '夜')
  const stored = new Promise((resolve) => {
    const stop = window.quillVane.onDataChanged(({ kinds }) => {
      if (!kinds.includes('prose')) return
      stop()
      resolve()
    })
  })
  type()
  await stored
  await new Promise((resolve) => setTimeout(resolve, restMs))
  const times = []
  for (let key = 0; key < keys; key++) {
    const start = performance.now()
    type()
    await when(() => !isSaved())
    await when(isSaved)
    times.push(performance.now() - start)
    await new Promise((resolve) => setTimeout(resolve, 60))
  }
  return times
}
