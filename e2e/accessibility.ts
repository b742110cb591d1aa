import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
const OPTIONS = {
  // A column of menus has a name for those who read by ear, and needs none above it.
  rules: { 'empty-table-header': { enabled: false } },
  // Describing every element in which nothing is wrong takes longer than the check.
  resultTypes: ['violations'],
}

/** What hinders people who read by ear, by keyboard or with little sight, one line per fault. */
export async function accessibilityFaultsOf(page: Page, within = 'html'): Promise<string[]> {
  await page.evaluate(checker)
  // Halfway between two colours, words have less contrast than in either.
  await page.evaluate(async () => {
    const ending = document
      .getAnimations()
      .filter(({ playState, timeline }) => playState === 'running' && timeline === document.timeline)
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })
  const { violations, passes }: AxeResults = await page.evaluate(
    `axe.run(${JSON.stringify(within)}, ${JSON.stringify(OPTIONS)})`,
  )
  if (!passes.length) throw new Error('The page holds nothing that could be checked')
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, any }) => `${id}: ${html} ${any[0]?.message ?? ''}`),
  )
}
