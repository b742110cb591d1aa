import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { insertResearchReport } from '../../main/research/reports/reports.ts'
import type { Computer } from '../program.ts'
import type { WholeReport } from './whole-reports.ts'

/** Puts reports where the assistant's own would be. The program must not run. Answers their ids. */
export function storeReports(computer: Computer, reports: readonly WholeReport[]): string[] {
  const accounts = join(computer.dataFolder, 'data', 'accounts')
  const [account = ''] = readdirSync(accounts).filter((name) => name !== 'signed-out')
  const database = new Database(join(accounts, account, 'app.sqlite'))
  try {
    return reports.map((report, order) => {
      const taskId = randomUUID()
      database
        .prepare(
          `INSERT INTO deconstruction_tasks
             (id, create_intent_id, request_hash, config_json, config_hash, status, phase, queue_order, created_at, updated_at)
           VALUES (?, ?, '', '{}', '', 'completed', 'report', ?, 0, 0)`,
        )
        .run(taskId, taskId, order)
      return insertResearchReport(database, { taskId, ...report, requestHash: '' }).id
    })
  } finally {
    database.close()
  }
}
