import type { DailyGoal } from '../../../shared/novel/index.ts'
import { type Connection, type Env, noteChange, systemEnv } from '../../runtime/index.ts'
import { requireProjectId } from '../given-values.ts'
import { localDateKey, shiftDateKey } from './dates.ts'

interface GoalRow {
  id: string
  project_id: string
  goal_date: string
  target_word_count: number
  current_word_count: number
  estimated_finish_time: number | null
  streak_days: number
}

const DEFAULT_TARGET = 2000

/**
 * Today's goal of a novel; null without a novel, or when there is none yet and `autoCreate` is off. A new
 * one takes over the last target, and the streak if yesterday's target was met.
 */
export function getTodayGoal(
  connection: Connection,
  projectId: string,
  autoCreate = true,
  env: Env = systemEnv,
): DailyGoal | null {
  const id = projectId.trim()
  if (!id) return null
  const row = autoCreate ? takeToday(connection, id, env) : findDay(connection, id, localDateKey(env.now()))
  return row ? goalFromRow(row) : null
}

/** The streak stays as it is: it counts days that are over, and what crosses the target from now on. */
export function updateGoalTarget(
  connection: Connection,
  projectId: string,
  target: number,
  env: Env = systemEnv,
): DailyGoal {
  const id = requireProjectId(projectId)
  if (target < 0) throw new Error('Target word count must be non-negative.')
  const goal = takeToday(connection, id, env)
  const finishTime = goal.current_word_count >= target ? (goal.estimated_finish_time ?? env.now()) : null
  connection
    .prepare(
      `UPDATE daily_word_goals SET target_word_count = ?, estimated_finish_time = ?, updated_at = ?
       WHERE id = ?`,
    )
    .run(target, finishTime, env.now(), goal.id)
  noteChange(connection, id, 'novels')
  return goalFromRow({ ...goal, target_word_count: target, estimated_finish_time: finishTime })
}

/**
 * Counts words towards today's goal. The count never falls below 0; the net count beside it does, since it
 * tells what the day brought in all.
 */
export function applyDailyWordDelta(
  connection: Connection,
  projectId: string,
  delta: number,
  env: Env = systemEnv,
): DailyGoal | null {
  const id = projectId.trim()
  if (!id) return null
  const goal = takeToday(connection, id, env)
  const count = Math.max(0, goal.current_word_count + delta)
  const wasMet = goal.current_word_count >= goal.target_word_count
  const isMet = count >= goal.target_word_count
  const next: GoalRow = { ...goal, current_word_count: count }
  if (isMet && !wasMet) {
    next.estimated_finish_time = env.now()
    next.streak_days += 1
  } else if (wasMet && !isMet) {
    next.estimated_finish_time = null
    next.streak_days = Math.max(0, goal.streak_days - 1)
  }
  connection
    .prepare(
      `UPDATE daily_word_goals SET current_word_count = ?, net_word_count = net_word_count + ?,
         estimated_finish_time = ?, streak_days = ?, updated_at = ?
       WHERE id = ?`,
    )
    .run(count, delta, next.estimated_finish_time, next.streak_days, env.now(), goal.id)
  return goalFromRow(next)
}

/** Today's row, made when this is the first look at the goal today. */
function takeToday(connection: Connection, projectId: string, env: Env): GoalRow {
  const now = env.now()
  const today = localDateKey(now)
  const known = findDay(connection, projectId, today)
  if (known) return known

  const yesterday = shiftDateKey(today, -1)
  const last = connection
    .prepare(
      `SELECT * FROM daily_word_goals WHERE project_id = ?
       ORDER BY goal_date = ? DESC, goal_date DESC LIMIT 1`,
    )
    .get(projectId, yesterday) as GoalRow | undefined
  const isUnbroken = last?.goal_date === yesterday && last.current_word_count >= last.target_word_count
  return connection
    .prepare(
      `INSERT INTO daily_word_goals (
         id, project_id, goal_date, target_word_count, current_word_count, streak_days, created_at, updated_at
       ) VALUES (?, ?, ?, ?, 0, ?, ?, ?)
       RETURNING *`,
    )
    .get(
      env.uuid(),
      projectId,
      today,
      last?.target_word_count ?? DEFAULT_TARGET,
      isUnbroken ? last.streak_days : 0,
      now,
      now,
    ) as GoalRow
}

function findDay(connection: Connection, projectId: string, date: string): GoalRow | undefined {
  return connection
    .prepare('SELECT * FROM daily_word_goals WHERE project_id = ? AND goal_date = ?')
    .get(projectId, date) as GoalRow | undefined
}

function goalFromRow(row: GoalRow): DailyGoal {
  return {
    id: row.id,
    projectId: row.project_id,
    goalDate: row.goal_date,
    targetWordCount: row.target_word_count,
    currentWordCount: row.current_word_count,
    estimatedFinishTime: row.estimated_finish_time || null,
    streakDays: row.streak_days,
  }
}
