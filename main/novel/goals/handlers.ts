/*
 * Connects what the pages ask about goals, activities and figures with the functions that read or
 * write them. Each handler names a channel and an input schema, then runs one function against a
 * connection lent by an accessor. Changing a target is a write from the start, while today's goal
 * is looked up first and made only if the lookup finds none.
 */
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { accessToWords } from '../documents/index.ts'
import {
  activityListInput,
  goalTargetInput,
  monthInput,
  projectIdInput,
  statsOverviewInput,
} from '../inputs.ts'
import { listActivities } from './activity-log.ts'
import { getTodayGoal, updateGoalTarget } from './daily-goals.ts'
import { getHomeDashboardSnapshot } from './home.ts'
import { getWritingMonth, getWritingStatsOverview } from './writing-stats.ts'

export function registerDashboardHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  const words = accessToWords(getDatabase)
  /** Only the first look of a day writes anything; every other one stays clear of the write queue. */
  const todayGoal = async (projectId: string) =>
    (await words.read((db) => getTodayGoal(db, projectId, false))) ??
    (await write((db) => getTodayGoal(db, projectId)))

  answer('goalGetToday', projectIdInput, ({ projectId }) => todayGoal(projectId))
  answer('goalUpdateTarget', goalTargetInput, ({ projectId, target }) =>
    write((db) => updateGoalTarget(db, projectId, target)),
  )
  answer('activityList', activityListInput, ({ projectId, limit }) =>
    read((db) => listActivities(db, projectId, limit)),
  )
  answer('dashboardGetHomeSnapshot', noInput, async () => {
    // Passed without an env, so the snapshot takes the system clock. Its goal is null if the first
    // project has no goal for today yet.
    const snapshot = await words.read(getHomeDashboardSnapshot)
    const [first] = snapshot.projects
    // Makes the missing goal in a second step, for the same first project that the snapshot looked
    // at. Without projects nobody can own a goal, and null stays.
    return snapshot.goal || !first ? snapshot : { ...snapshot, goal: await todayGoal(first.id) }
  })
}

export function registerWritingStatsHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessToWords(getDatabase)
  answer('writingStatsGetOverview', statsOverviewInput, (wanted) =>
    read((db) => getWritingStatsOverview(db, wanted)),
  )
  answer('writingStatsGetMonth', monthInput, ({ month }) => read((db) => getWritingMonth(db, month)))
}
