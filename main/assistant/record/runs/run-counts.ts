import type { LocalDatabase } from '../../../runtime/index.ts'
import { waitsForAuthor } from '../helpers.ts'

/** Runs that are at work or wait for the author, whether or not a task of this process drives them. */
export function countActiveRuns(database: LocalDatabase): { active: number; waitingUser: number } {
  return database.read(
    (db) =>
      db
        .prepare(
          `SELECT count(*) AS active, coalesce(sum(status = 'waiting_user'), 0) AS waitingUser
           FROM ai_assistant_runs
           WHERE status IN ('running', 'waiting_user')`,
        )
        .get() as { active: number; waitingUser: number },
  )
}

/**
 * What a quit would interrupt, or could wait for. A helper that waits for the author's next message would keep the program
 * open for good; interrupted, it can be sent back to its task.
 */
export function countSessionsWithActiveRun(database: LocalDatabase): number {
  return database.read(
    (db) =>
      db
        .prepare(
          `SELECT count(DISTINCT session_id)
           FROM ai_assistant_runs
           WHERE status IN ('running', 'waiting_user') AND NOT ${waitsForAuthor('session_id')}`,
        )
        .pluck()
        .get() as number,
  )
}
