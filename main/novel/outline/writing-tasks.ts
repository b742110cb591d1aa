/*
 * Keeps the writing tasks of a novel in one table and tells the sync outbox of each change.
 * Creating checks the novel and the input, places the task behind the others, and reads it back
 * through the same SELECT as the list, so both return the same shape. Completing touches the
 * status and the time of change. In both writers the outbox record follows the write to the row
 * itself.
 */
import type { WritingTask } from '../../../shared/novel/index.ts'
import { AuthorIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityUpdate } from '../../sync/outbox/index.ts'
import { requireProject, requireStoredProject } from '../projects/index.ts'

const TITLE_MAX = 300
const GOAL_MAX = 6000

/**
 * Ends inside a WHERE clause, so callers go on with AND. Deleted tasks stay out for each of them.
 */
const TASKS = `
  SELECT id, project_id AS projectId, title, goal, status, order_index AS orderIndex,
    created_at AS createdAt, updated_at AS updatedAt
  FROM writing_tasks WHERE deleted_at IS NULL`

/** The steps that an author set out for a novel, in their order. */
export function listWritingTasks(connection: Connection, projectId: string): WritingTask[] {
  return connection
    .prepare(`${TASKS} AND project_id = ? ORDER BY order_index, id`)
    .all(projectId) as WritingTask[]
}

/**
 * The place is one past the highest ever given in the novel: after 0, 1 and 4 comes 5. A novel
 * without tasks starts at 0, as the maximum of no rows is null.
 */
export function createWritingTask(
  connection: Connection,
  input: { projectId: string; title: string; goal: string },
  env: Env = systemEnv,
): WritingTask {
  const { projectId } = input
  requireProject(connection, projectId)
  const title = input.title.trim()
  const goal = input.goal.trim()
  // Lengths count after trimming, so spaces around a title of 300 characters do no harm, while a
  // title of spaces alone is refused.
  if (!title || title.length > TITLE_MAX || !goal || goal.length > GOAL_MAX) {
    throw new AuthorIpcError('VALIDATION_FAILED', '请填写有效的创作任务名称和目标。')
  }
  const id = env.uuid()
  // Deleted tasks keep their places: another device may still bring one back.
  const orderIndex = connection
    .prepare('SELECT coalesce(max(order_index) + 1, 0) FROM writing_tasks WHERE project_id = ?')
    .pluck()
    .get(projectId) as number
  connection
    .prepare(
      `INSERT INTO writing_tasks (id, project_id, title, goal, status, order_index, created_at, updated_at)
       VALUES (?, ?, ?, ?, 'pending', ?, ?, ?)`,
    )
    .run(id, projectId, title, goal, orderIndex, env.now(), env.now())
  recordEntityCreate(connection, 'writing_tasks', id, env)
  return connection.prepare(`${TASKS} AND id = ?`).get(id) as WritingTask
}

export function setWritingTaskCompleted(
  connection: Connection,
  input: { projectId: string; id: string; completed: boolean },
  env: Env = systemEnv,
): void {
  requireStoredProject(connection, input.projectId)
  const { changes } = connection
    .prepare(
      `UPDATE writing_tasks SET status = ?, updated_at = ?
       WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
    )
    .run(input.completed ? 'completed' : 'pending', env.now(), input.id, input.projectId)
  // An unknown id, a deleted task and a task of another novel all end here, before anything is
  // recorded. Setting the status a task already has still counts as a change.
  if (changes === 0) throw new AuthorIpcError('NOT_FOUND', '创作任务不存在。')
  recordEntityUpdate(connection, 'writing_tasks', input.id, env)
}
