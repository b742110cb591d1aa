/*
 * Reads the JSON files under the official templates folder and expects that each passes the draft
 * schema and, once resolved without given values, shows no novel faults.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { listNovelFaults, listTemplateIssues, resolveTemplate, type TemplateContent } from './index.ts'

const folder = join(import.meta.dirname, '../../templates/official')
const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
  name.endsWith('.json'),
)

test.each(files)('%s becomes a novel as it stands, with and without each of its choices', (file) => {
  const template = JSON.parse(readFileSync(join(folder, file), 'utf8')) as TemplateContent
  expect(listTemplateIssues(template)).toEqual([])
  const { structure, sections } = template
  // Choices are switched all on, then all off; mixtures of the two are not tried, so a fault that
  // needs one would pass.
  for (const isOn of [true, false]) {
    const selections = Object.fromEntries(structure!.choices!.map(({ id }) => [id, isOn]))
    expect(listNovelFaults(resolveTemplate(structure!, sections, {}, selections).structure)).toEqual([])
  }
})
