import { parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { storeLatestWords } from '../documents/index.ts'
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
  /** Only the first look of a day writes anything; every other one stays clear of the write queue. */
  const todayGoal = async (projectId: string) =>
    getDatabase().read((connection) => getTodayGoal(connection, projectId, false)) ??
    (await getDatabase().writeTransaction((connection) => getTodayGoal(connection, projectId)))

  registerAllowedIpcHandler('goalGetToday', (_event, input) =>
    todayGoal(parseIpcInput(projectIdInput, input).projectId),
  )
  registerAllowedIpcHandler('goalUpdateTarget', (_event, input) => {
    const { projectId, target } = parseIpcInput(goalTargetInput, input)
    return getDatabase().writeTransaction((connection) => updateGoalTarget(connection, projectId, target))
  })
  registerAllowedIpcHandler('activityList', (_event, input) => {
    const { projectId, limit } = parseIpcInput(activityListInput, input ?? {})
    return getDatabase().read((connection) => listActivities(connection, projectId, limit))
  })
  registerAllowedIpcHandler('dashboardGetHomeSnapshot', async () => {
    await storeLatestWords()
    const snapshot = getDatabase().read((connection) => getHomeDashboardSnapshot(connection))
    const [first] = snapshot.projects
    return snapshot.goal || !first ? snapshot : { ...snapshot, goal: await todayGoal(first.id) }
  })
}

export function registerWritingStatsHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('writingStatsGetOverview', async (_event, input) => {
    const wanted = parseIpcInput(statsOverviewInput, input ?? {})
    await storeLatestWords()
    return getDatabase().read((connection) => getWritingStatsOverview(connection, wanted))
  })
  registerAllowedIpcHandler('writingStatsGetMonth', async (_event, input) => {
    const { month } = parseIpcInput(monthInput, input)
    await storeLatestWords()
    return getDatabase().read((connection) => getWritingMonth(connection, month))
  })
}
