// What an author has done and wants to do: activities, daily goals, figures. All of it stays on this device.
export { listActivities, logActivity, upsertEditActivity } from './activity-log.ts'
export { applyDailyWordDelta, getTodayGoal, updateGoalTarget } from './daily-goals.ts'
export { registerDashboardHandlers, registerWritingStatsHandlers } from './handlers.ts'
export { getGlobalStats, getHomeDashboardSnapshot } from './home.ts'
export { getWritingStatsOverview } from './writing-stats.ts'
