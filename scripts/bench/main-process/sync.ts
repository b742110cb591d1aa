// What a first sync costs a new computer, beside writing the same rows down.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LocalDatabase, runInTransaction, systemEnv } from '../../../main/runtime/index.ts'
import type { CloudRow } from '../../../main/sync/cloud/row-calls.ts'
import {
  computeSyncContentHash,
  METADATA_ENTITY_REGISTRY,
  snapshotEntityPayload,
} from '../../../main/sync/outbox/index.ts'
import { inOrder, takeInSome } from '../../../main/sync/rows/inbox.ts'
import { PulledNews } from '../../../main/sync/rows/news.ts'
import { median, timeOf } from '../figures.mjs'

/**
 * ROWS has to be a multiple of PAGE. With a remainder, pull would get too few pages and miss the
 * last row, while write would insert a whole page too many.
 */
const ROWS = 10_000
const PAGE = 500
const { columns } = METADATA_ENTITY_REGISTRY.assets

export async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-sync-'))
  // Built once and outside the timing, so that hashing and serialising the rows, the work of the
  // sending computer, does not count as part of the pull.
  const pages = Array.from({ length: ROWS / PAGE }, (_, page) =>
    Array.from({ length: PAGE }, (_row, at) => rowOf(asset(page * PAGE + at))),
  )
  const times = { pulled: [] as number[], bare: [] as number[] }
  try {
    for (let round = 0; round < 5; round++) {
      // Each round has new files, because the ids are the same every time and a used database
      // would already hold them.
      const pulled = new LocalDatabase(join(folder, `pulled-${round}.sqlite`))
      times.pulled.push(await timeOf(() => pull(pulled, pages)))
      const bare = new LocalDatabase(join(folder, `bare-${round}.sqlite`))
      times.bare.push(await timeOf(() => write(bare)))
      pulled.close()
      bare.close()
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
  if (process.env.SHOW) console.log(times)
  const ratio = median(times.pulled) / median(times.bare)
  return [{ name: '10,000 rows landed and applied / inserted bare', ratio, target: 5 }]
}

/**
 * The keys are column names: write looks up each column of the registry in this object, and rowOf
 * sends the whole of it as the payload.
 */
const asset = (at: number) => ({
  id: `asset-${at}`,
  project_id: null,
  type: 'character',
  name: `Somebody ${at}`,
  core_setting: 'She counts the waves and never tells anyone how many there were. '.repeat(3),
  supplementary_settings: null,
  metadata_json: '{}',
  tags_json: '[]',
  scope: 'global',
  importance: 3,
  cover_image: null,
  created_at: 1,
  updated_at: 1,
  version: 1,
  updated_by_device_id: 'desk',
  content_hash: null,
  deleted_at: null,
})

async function pull(database: LocalDatabase, pages: readonly CloudRow[][]): Promise<void> {
  const receiver = { owner: 'author', deviceId: 'train', generation: 1, env: systemEnv }
  const news = new PulledNews(database)
  for (const page of pages) {
    // A page may take several transactions. Each one gets the rows that the one before handed
    // back, and the page is done when none are left.
    for (let rows = inOrder(page); rows.length > 0;) {
      const before = rows
      rows = await database.writeTransaction(
        (connection) => takeInSome(connection, before, receiver, news),
        'streamed',
      )
    }
  }
  // Looks for the very last row in the assets themselves, so that a pull which stopped early fails
  // instead of giving a flattering time.
  const last = database.read((connection) => snapshotEntityPayload(connection, 'assets', `asset-${ROWS - 1}`))
  if (!last) throw new Error('Not all rows have arrived.')
}

/**
 * Hash and payload are made from the same object and have to stay in step. The device is 'desk'
 * while the receiver is 'train', so the rows come from another computer.
 */
const rowOf = (payload: ReturnType<typeof asset>) => ({
  entityType: 'assets',
  localId: payload.id,
  version: 1,
  contentHash: computeSyncContentHash('assets', payload),
  deleted: false,
  permanentlyDeleted: false,
  updatedByDeviceId: 'desk',
  payloadJson: JSON.stringify(payload),
})

async function write(database: LocalDatabase): Promise<void> {
  for (let from = 0; from < ROWS; from += PAGE) {
    // One transaction for each 500 rows and the same write class as in pull, so that the two sides
    // differ in the work on a row rather than in how it is queued.
    await database.enqueueWrite((connection) => {
      const insert = connection.prepare(
        `INSERT INTO assets (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      )
      runInTransaction(connection, () => {
        for (let at = 0; at < PAGE; at++) {
          const row: Record<string, unknown> = asset(from + at)
          insert.run(...columns.map((column) => row[column]))
        }
      })
    }, 'streamed')
  }
}
