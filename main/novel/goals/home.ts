/*
 * Gathers what the home page shows from one connection: global figures, projects with their latest
 * chapter, today's goal, recent activities and proposals. The snapshot asks for the goal without
 * making it, so the whole can run on a reading connection. The figures come from aggregate queries
 * whose windows all start from a single reading of the clock. Weeks are counted in local calendar
 * days, months as spans of milliseconds.
 */
import type {
  GlobalStats,
  HomeDashboardSnapshot,
  ProjectProgress,
  ProjectRecord,
} from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { novelPorts } from '../ports.ts'
import { listProjects } from '../projects/index.ts'
import { listActivities } from './activity-log.ts'
import { getTodayGoal } from './daily-goals.ts'
import { localDateKey, shiftDateKey } from './dates.ts'
import { readWritingStreaks } from './writing-stats.ts'

const RECENT_PROJECTS = 5
const RECENT_ACTIVITIES = 10
/**
 * A month is a fixed span of 30 days, whatever the calendar says, so two neighbouring months are
 * equally long and can be compared.
 */
const MONTH_MS = 30 * 86_400_000

/** All that the home page shows. A pure read: today's goal is null until somebody makes it. */
export function getHomeDashboardSnapshot(
  connection: Connection,
  env: Env = systemEnv,
): HomeDashboardSnapshot {
  const stats = getGlobalStats(connection, env)
  const projects = listProjects(connection)
  // The goal belongs to the first project in the order of listProjects. The dashboard handler
  // takes the first of this same list when it has to make the goal, so both must keep to one
  // order.
  const [first] = projects
  return {
    stats,
    projects,
    progressByProjectId: readProgress(connection, projects),
    recentProjects: projects.slice(0, RECENT_PROJECTS),
    goal: first ? getTodayGoal(connection, first.id, false, env) : null,
    activities: listActivities(connection, undefined, RECENT_ACTIVITIES),
    proposals: novelPorts.listAiProposals(connection),
  }
}

function readProgress(
  connection: Connection,
  projects: readonly ProjectRecord[],
): Record<string, ProjectProgress> {
  // Prepared once and run for each project. Creation time settles which chapter is the latest when
  // two were updated at the same moment.
  const latest = connection.prepare(
    `SELECT id, title FROM chapters WHERE project_id = ? AND deleted_at IS NULL
     ORDER BY updated_at DESC, created_at DESC LIMIT 1`,
  )
  const progressOf = ({ id, stats }: ProjectRecord): ProjectProgress => {
    // A project whose chapters are all deleted, or that has none, yields no row. It still gets an
    // entry, with a null ID and an empty title.
    const chapter = latest.get(id) as { id: string; title: string } | undefined
    return {
      projectId: id,
      latestChapterId: chapter?.id ?? null,
      latestChapterTitle: chapter?.title ?? '',
      totalChapterCount: stats.chapterCount,
    }
  }
  return Object.fromEntries(projects.map((project) => [project.id, progressOf(project)]))
}

export function getGlobalStats(connection: Connection, env: Env = systemEnv): GlobalStats {
  // One reading of the clock serves days, streaks and months, so a call around midnight cannot mix
  // two dates.
  const now = env.now()
  const today = localDateKey(now)
  // Both weeks have seven days, and this one ends today. If today is the 20th, this week starts on
  // the 14th and the one before on the 7th.
  const words = readWeeks(connection, shiftDateKey(today, -6), shiftDateKey(today, -13))
  const streaks = readWritingStreaks(connection, today)
  const generations = readGenerations(connection, now)
  return {
    totalWordCount: connection
      .prepare(
        `SELECT coalesce(sum(chapters.word_count), 0)
         FROM projects JOIN chapters ON chapters.project_id = projects.id
         WHERE projects.deleted_at IS NULL AND chapters.deleted_at IS NULL`,
      )
      .pluck()
      .get() as number,
    totalWordCountDelta: words.thisWeek,
    newWordsThisWeek: words.thisWeek,
    newWordsThisWeekDelta: words.thisWeek - words.weekBefore,
    ...readNovelCounts(connection),
    consecutiveWritingDays: streaks.current,
    longestStreakDays: streaks.longest,
    aiGenerationCount: generations.total,
    aiGenerationDelta: generations.thisMonth - generations.monthBefore,
  }
}

/**
 * Both sums come from one pass over the table. The start of this week belongs to this week alone,
 * so no day counts twice. A sum over no rows is null in SQL, and coalesce turns it into 0, which
 * the subtraction in getGlobalStats needs.
 */
function readWeeks(connection: Connection, weekStart: string, weekBeforeStart: string) {
  return connection
    .prepare(
      `SELECT coalesce(sum(current_word_count) FILTER (WHERE goal_date >= @weekStart), 0) AS thisWeek,
         coalesce(sum(current_word_count) FILTER (
           WHERE goal_date >= @weekBeforeStart AND goal_date < @weekStart
         ), 0) AS weekBefore
       FROM daily_word_goals`,
    )
    .get({ weekStart, weekBeforeStart }) as { thisWeek: number; weekBefore: number }
}

/**
 * IS NOT also counts a project whose status is null, which a plain inequality would drop. Finished
 * novels count as active too, so the three figures overlap and must not be added up.
 */
function readNovelCounts(connection: Connection) {
  return connection
    .prepare(
      `SELECT count(*) FILTER (WHERE status IS NOT 'archived') AS activeNovelsCount,
         count(*) FILTER (WHERE status = 'writing') AS activeNovelsDrafting,
         count(*) FILTER (WHERE status = 'finished') AS activeNovelsFinished
       FROM projects WHERE deleted_at IS NULL`,
    )
    .get() as Pick<GlobalStats, 'activeNovelsCount' | 'activeNovelsDrafting' | 'activeNovelsFinished'>
}

/**
 * The windows roll with the clock: the last 30 days, and the 30 before them. With 12 generations
 * in the first and 9 in the second, the dashboard shows a delta of 3.
 */
function readGenerations(connection: Connection, now: number) {
  return connection
    .prepare(
      `SELECT count(*) AS total,
         count(*) FILTER (WHERE created_at >= @monthStart) AS thisMonth,
         count(*) FILTER (WHERE created_at >= @monthBeforeStart AND created_at < @monthStart) AS monthBefore
       FROM activity_logs WHERE activity_type = 'ai_generation'`,
    )
    .get({ monthStart: now - MONTH_MS, monthBeforeStart: now - 2 * MONTH_MS }) as {
    total: number
    thisMonth: number
    monthBefore: number
  }
}
