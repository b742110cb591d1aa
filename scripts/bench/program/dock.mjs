// What a long novel costs beside a conversation: unfolding its 2,000 chapters there for the first time, against the same
// with 50. In the running program, with everything between the click and the picture.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { timeClick } from '../time-click.mjs'

const ROUNDS = 25
const LONG = 2000
const SHORT = 50

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const sessions = await program.ask(writeNovels, [LONG, SHORT])

    const times = new Map([
      [LONG, []],
      [SHORT, []],
    ])
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      for (const chapters of [LONG, SHORT]) {
        const { page } = program
        await page.evaluate(`location.hash = '#/ai-assistant?session=${sessions[chapters]}'`)
        await page.reload()
        const fold = page.getByRole('button', { name: 'Fold away' })
        const unfold = page.getByRole('button', { name: 'Open the novel beside it' })
        await fold.or(unfold).waitFor()
        if (await fold.isVisible()) await fold.click()
        const time = await timeClick(unfold, '[data-list-row]', '3Chapter 3')
        await fold.click()
        if (round > 0) times.get(chapters).push(time)
      }
    }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'novel beside a conversation: 2,000 chapters against 50',
        ratio: quiet(times.get(LONG)) / quiet(times.get(SHORT)),
        target: 1.3,
      },
    ]
  } finally {
    await computer.dispose()
  }
}

/** Runs in the page. Answers a conversation about a novel of each length. */
async function writeNovels(api, lengths) {
  const sessions = {}
  for (const length of lengths) {
    const { id: projectId } = await api.createProject({ title: `${length} chapters`, language: 'en-US' })
    for (let number = 1; number <= length; number++)
      await api.createChapter({ projectId, title: `Chapter ${number}`, outlineSummary: 'The lamp is lit.' })
    sessions[length] = (await api.createAiAssistantSession({ scopeType: 'project', projectId })).id
  }
  return sessions
}

/** What it takes while the computer has nothing else to do: one in five is faster. */
const quiet = (values) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 5)]
