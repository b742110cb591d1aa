// What it costs to make a novel of a template.

import { type Connection, createEmptyAccountDatabase, runInTransaction } from '../../../main/runtime/index.ts'
import { createManualTemplateNovel, createTemplate } from '../../../main/templates/index.ts'
import { type Line, median } from '../figures.mjs'

const VOLUMES = 10
const CHAPTERS = 100

/** Making the novel, divided by inserting all the rows that it comes to as they are, in turns. */
export function run(): Line[] {
  const db = createEmptyAccountDatabase()
  const { id: templateId, contentHash: expectedContentHash } = createTemplate(db, {
    intentId: crypto.randomUUID(),
    title: 'A long novel',
    sections: [],
    structure: {
      summary: '{{hero}} goes far.',
      useCases: [],
      templateParameters: [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' }],
      volumesOutlineTemplate: Array.from({ length: VOLUMES }, (_, index) => ({
        volumeNumber: index + 1,
        title: `Volume ${index + 1}`,
        chapters: Array.from({ length: CHAPTERS }, (_chapter, place) => ({
          title: `Day ${place + 1}`,
          summary: '{{hero}} finds what she was not looking for.',
          targetWordCount: 3000,
        })),
      })),
    },
  })
  const make = () =>
    createManualTemplateNovel(db, {
      intentId: crypto.randomUUID(),
      templateId,
      expectedContentHash,
      title: 'Far',
      genre: '冒险',
      language: 'en-US',
      parameterValues: {},
      choices: {},
    }).projectId
  make()
  const { insert, clear } = copier(db)
  const ratios = Array.from({ length: 7 }, () => {
    const ratio = timed(make) / timed(insert)
    clear()
    return ratio
  })
  return [
    { name: 'a novel of 1,000 planned chapters / its rows inserted bare', ratio: median(ratios), target: 5 },
  ]
}

function timed(step: () => unknown): number {
  const begun = performance.now()
  step()
  return performance.now() - begun
}

/** Chapters and volumes, and what is kept of them for the author's days and for the cloud. */
const TABLES = [
  'projects',
  'outline_nodes',
  'chapters',
  'activity_logs',
  'sync_operations',
  'sync_entity_evidence',
]

/** Writes the rows of the first novel into a database of their own. */
function copier(db: Connection): { insert: () => void; clear: () => void } {
  const bare = createEmptyAccountDatabase()
  bare.pragma('foreign_keys = OFF')
  const tables = TABLES.map((table) => {
    const rows = db.prepare(`SELECT * FROM ${table}`).all() as object[]
    const columns = Object.keys(rows[0]!)
    const values = columns.map((name) => `@${name}`)
    return {
      rows,
      insert: bare.prepare(`INSERT INTO ${table} (${columns.join()}) VALUES (${values.join()})`),
    }
  })
  const clear = () => bare.exec(TABLES.map((table) => `DELETE FROM ${table};`).join(''))
  clear()
  return {
    clear,
    insert: () =>
      runInTransaction(bare, () => {
        for (const { rows, insert } of tables) for (const row of rows) insert.run(row)
      }),
  }
}
