// What a long novel costs its author outside the prose: its first page, the outline of a volume, and the threads of its story,
// each beside the same of a small one. In the running program, from the click to the picture.

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { timeClick } from '../time-click.mjs'

const ROUNDS = 9
const LONG = { title: 'The long one', chapters: 2000 }
const SHORT = { title: 'The short one', chapters: 50 }
const MOVED = { title: 'The tangled one', chapters: 50, plotlines: 60, effects: 3000 }
const STILL = { title: 'The planned one', chapters: 50, plotlines: 60, effects: 0 }

/** Where each room begins, and what is there when it is drawn. */
const ROOMS = [
  {
    name: 'novel: its first page with 2,000 chapters against 50',
    novels: [LONG, SHORT],
    destination: 'work_home',
    drawn: ({ chapters }) => ['section[aria-labelledby="latest-chapters"] li', `Chapter ${chapters}`],
    target: 1.2,
  },
  {
    name: 'novel: the outline of a volume of 2,000 chapters against 50',
    novels: [LONG, SHORT],
    destination: 'outline',
    drawn: () => ['header ~ ul > li', '1Chapter 1'],
    target: 1.5,
  },
  {
    name: 'novel: 60 plotlines with 3,000 effects against none',
    novels: [MOVED, STILL],
    destination: 'outline',
    tab: 'Plotlines',
    drawn: () => ['section[aria-labelledby="open-plotlines"] li', 'Thread'],
    target: 2,
  },
]

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const made = await program.ask(writeNovels, [LONG, SHORT, MOVED, STILL])
    fillLedger(computer.dataFolder, made)

    const lines = []
    for (const { name, novels, destination, tab, drawn, target } of ROOMS) {
      const times = new Map(novels.map((novel) => [novel, []]))
      // In turns, so that whatever else the computer does falls on both; the first of each warms up.
      for (let round = 0; round <= ROUNDS; round++) {
        for (const novel of novels) {
          const { page } = program
          await program.ask(openNextIn, { title: novel.title, destination })
          // What a page has read once, it shows again at once.
          await page.evaluate("location.hash = '#/'")
          await page.reload()
          const link = page.getByRole('link', { name: novel.title }).first()
          await link.waitFor()
          let trigger = link
          if (tab) {
            await link.click()
            trigger = page.getByRole('radio', { name: tab })
            await trigger.waitFor()
          }
          const taken = await timeClick(trigger, ...drawn(novel))
          if (round > 0) times.get(novel).push(taken)
        }
      }
      if (process.env.VERBOSE) console.error(name, ...times.values())
      const [large, small] = novels.map((novel) => median(times.get(novel)))
      lines.push({ name, ratio: large / small, target })
    }
    return lines
  } finally {
    await computer.dispose()
  }
}

/** Runs in the page. */
async function writeNovels(api, novels) {
  const made = []
  for (const { title, chapters, plotlines = 0, effects = 0 } of novels) {
    const { id: projectId } = await api.createProject({ title, language: 'en-US' })
    const chapterIds = []
    for (let number = 1; number <= chapters; number++) {
      const chapter = { title: `Chapter ${number}`, outlineSummary: 'The keeper lights the lamp.' }
      chapterIds.push((await api.createChapter({ projectId, ...chapter })).id)
    }
    const plotlineIds = []
    for (let number = 1; number <= plotlines; number++)
      plotlineIds.push((await api.createPlotline({ projectId, name: `Thread ${number}` })).id)
    made.push({ projectId, chapterIds, plotlineIds, effects })
  }
  return made
}

/** Runs in the page. */
async function openNextIn(api, { title, destination }) {
  const novel = (await api.listProjects()).find((one) => one.title === title)
  await api.updateProjectOpenState({ projectId: novel.id, lastDestination: destination })
}

/** What no page can write: chapters have a text, and move the plotlines. */
function fillLedger(dataFolder, novels) {
  const file = readdirSync(dataFolder, { recursive: true, encoding: 'utf8' }).find((name) =>
    name.endsWith('app.sqlite'),
  )
  const database = new Database(join(dataFolder, file), { timeout: 10_000 })
  database.exec("UPDATE chapters SET plain_text = 'The lamp burns.', text_hash = 'written', word_count = 3")
  const effect = database.prepare(
    `INSERT INTO plotline_effects (id, project_id, plotline_id, source_chapter_id, meaning, created_at, updated_at)
     VALUES (?, ?, ?, ?, 'It comes closer.', 0, 0)`,
  )
  database.transaction(() => {
    for (const { projectId, chapterIds, plotlineIds, effects } of novels)
      for (let index = 0; index < effects; index++) {
        const plotlineId = plotlineIds[index % plotlineIds.length]
        const chapterId = chapterIds[Math.floor(index / plotlineIds.length) % chapterIds.length]
        effect.run(`effect ${index}`, projectId, plotlineId, chapterId)
      }
  })()
  database.close()
}
