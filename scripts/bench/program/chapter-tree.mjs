// What a long novel costs its author: opening one of 2,000 chapters, and going from one chapter to another in
// it, beside the same in a novel of 50. In the running program, with everything between the click and the picture.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { timeClick } from '../time-click.mjs'

const ROUNDS = 15
const LONG = { title: 'The long one', chapters: 2000 }
const SHORT = { title: 'The short one', chapters: 50 }

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    await program.ask(writeNovels, [LONG, SHORT])

    const times = { open: new Map(), select: new Map() }
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      for (const novel of [LONG, SHORT]) {
        await program.page.evaluate("location.hash = '#/'")
        await program.page.reload()
        const opened = await timeChoice(program.page, 'link', novel.title, '1First chapter')
        const selected = await timeChoice(program.page, 'button', 'Chapter 3', '3Chapter 3')
        // Back, so that every round opens the same chapter.
        await timeChoice(program.page, 'button', 'First chapter', '1First chapter')
        if (round === 0) continue
        times.open.set(novel, [...(times.open.get(novel) ?? []), opened])
        times.select.set(novel, [...(times.select.get(novel) ?? []), selected])
      }
    }
    if (process.env.VERBOSE) console.error(times)
    const ratio = (figure) => median(times[figure].get(LONG)) / median(times[figure].get(SHORT))
    return [
      { name: 'chapter tree: opening 2,000 against 50', ratio: ratio('open'), target: 1.3 },
      { name: 'chapter tree: selecting in 2,000 against 50', ratio: ratio('select'), target: 1.3 },
    ]
  } finally {
    await computer.dispose()
  }
}

/** Runs in the page. */
async function writeNovels(api, novels) {
  for (const { title, chapters } of novels) {
    const { id: projectId } = await api.createProject({ title, language: 'en-US' })
    await api.updateProjectOpenState({ projectId, lastDestination: 'writing' })
    for (let number = 1; number <= chapters; number++) {
      const chapter = number === 1 ? 'First chapter' : `Chapter ${number}`
      await api.createChapter({ projectId, title: chapter, outlineSummary: 'The keeper lights the lamp.' })
    }
  }
}

/** To the picture in which the tree shows that row as the chosen one. */
async function timeChoice(page, role, name, row) {
  const trigger = page.getByRole(role, { name, exact: false }).first()
  await trigger.waitFor()
  return await timeClick(trigger, 'nav li [aria-current]', row, true)
}
