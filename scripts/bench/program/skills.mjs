// How soon the page of skills stands, with 100 of the longest ones against 5: from the click in the sidebar to the picture
// that shows the last of them.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { quantile } from '../figures.mjs'
import { timeClick } from '../time-click.mjs'

const ROUNDS = 25
const MANY = 100
const FEW = 5

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computers = new Map([MANY, FEW].map((count) => [count, new Computer()]))
  try {
    const pages = new Map()
    for (const [count, computer] of computers) {
      const program = await computer.start()
      await program.signIn('lin')
      await program.ask(writeSkills, count)
      pages.set(count, program.page)
    }
    const times = new Map([MANY, FEW].map((count) => [count, []]))
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      for (const [count, page] of pages) {
        await page.evaluate("location.hash = '#/'")
        await page.reload()
        const link = page.getByRole('link', { name: 'Skills', exact: true })
        await link.waitFor()
        // What the page loads ahead is no part of it.
        await page.waitForTimeout(300)
        const time = await timeClick(link, 'main li button', `Skill ${count}`, true)
        if (round > 0) times.get(count).push(time)
      }
    }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'skills page: 100 full skills against 5',
        ratio: quantile(times.get(MANY), 0.2) / quantile(times.get(FEW), 0.2),
        target: 1.5,
      },
    ]
  } finally {
    for (const computer of computers.values()) await computer.dispose()
  }
}

/** Runs in the page. */
async function writeSkills(api, count) {
  const text = '潮'.repeat(24_000)
  for (let number = 1; number <= count; number++) {
    const reference = { name: 'more', description: 'More.', bodyMarkdown: text }
    await api.createAgentSkill({
      name: `skill-${number}`,
      displayName: `Skill ${number}`,
      description: 'When it is needed.',
      bodyMarkdown: text,
      targetAgents: ['writing'],
      references: [reference],
    })
  }
}
