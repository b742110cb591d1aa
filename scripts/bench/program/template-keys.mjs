// How soon a letter stands on the screen in the editor of templates, whatever else the template holds.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { timeKeys } from '../time-keys.mjs'

const ROUNDS = 6
const SECTIONS = 60
const [LONG, SHORT] = [300_000, 3000]
const SENTENCE = '{{hero}} goes along the quay, and nobody asks what she carries. '

/**
 * The page is signed in once and both templates are created before any timing, so only typing
 * falls into the figures. Each round gives one duration for each key, and the durations gather by
 * the template's position in `ids`.
 */
export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computer = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    const { page } = program
    // The function runs inside the page and cannot see this module's constants, so they go along
    // as an argument. The ids come back in the order of `lengths`, which the destructuring of the
    // medians relies on.
    const ids = await page.evaluate(createTemplates, { lengths: [LONG, SHORT], SECTIONS, SENTENCE })
    const times = ids.map(() => [])
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++)
      for (const [index, id] of ids.entries()) {
        await page.evaluate((template) => {
          location.hash = `#/references?view=templates&template=${template}&templateSection=about`
        }, id)
        const field = page.getByRole('textbox', { name: 'Summary' })
        await field.click()
        await page.keyboard.press('End')
        const taken = await timeKeys(page)
        if (round > 0) times[index].push(...taken)
        // Drops the typed letters, so that the next round does not start with a longer summary.
        await page.getByRole('button', { name: 'Discard' }).click()
      }
    if (process.env.VERBOSE) console.error(times)
    const [long, short] = times.map(median)
    return [
      {
        name: 'templates: from a key to its letter in 300,000 characters, against 3,000',
        ratio: long / short,
        target: 1.3,
      },
    ]
  } finally {
    await computer.dispose()
  }
}

async function createTemplates({ lengths, SECTIONS, SENTENCE }) {
  const ids = []
  for (const length of lengths) {
    // 300,000 / 60 gives 5000 characters a section and 3000 / 60 gives 50: both templates have
    // equally many sections and differ in their length.
    const size = length / SECTIONS
    // Repeats past the size, then cuts: the sentence has 64 characters, so 5000 need 79 repeats,
    // which make 5056.
    const content = SENTENCE.repeat(Math.ceil(size / SENTENCE.length)).slice(0, size)
    const { id } = await window.quillVane.createTemplate({
      intentId: crypto.randomUUID(),
      title: `${length} characters`,
      sections: Array.from({ length: SECTIONS }, (_, index) => ({
        id: `method-${index}`,
        kind: 'method',
        category: 'other',
        title: `Method ${index}`,
        // Without half a directive at its end.
        content: content.replace(/\{[^}]*\}?$/, ''),
      })),
      structure: {
        scaffoldVersion: 2,
        summary: 'She goes far.',
        useCases: [],
        templateParameters: [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' }],
        volumesOutlineTemplate: [{ id: 'v', volumeNumber: 1, title: 'Out' }],
      },
    })
    ids.push(id)
  }
  return ids
}
