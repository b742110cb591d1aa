import { randomUUID } from 'node:crypto'
import Database from 'better-sqlite3'
import { insertResearchReport } from '../../main/research/reports/reports.ts'
import type { Computer } from '../program.ts'
import type { WholeReport } from './whole-reports.ts'

/** As the assistant does when it reads a report for a novel. */
export function linkReport(computer: Computer, reportId: string, projectId: string): void {
  const database = new Database(computer.databasePath)
  database.prepare('INSERT INTO project_research_reports VALUES (?, ?, 0)').run(projectId, reportId)
  database.close()
}

/** Puts reports where the assistant's own would be. The program must not run. Answers their ids. */
export function storeReports(computer: Computer, reports: readonly WholeReport[]): string[] {
  const database = new Database(computer.databasePath)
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
