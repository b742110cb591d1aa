/*
 * Turns the word counts of each day into streaks, recent days and month calendars. readRange
 * fetches one sum for each date that has rows, and countByDate fills the gaps with 0, so the
 * functions above them can walk the calendar without asking whether a day exists. Dates travel as
 * text keys that are compared as text, which is why their order in SQL and in the loops here must
 * agree.
 */
import type { DayCount, WritingMonth, WritingStatsOverview } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'
import { localDateKey, monthRange, shiftDateKey, weekdayOf } from './dates.ts'

const STREAK_LOOKBACK_DAYS = 366
const WRITING_STATS_RECENT_DAYS = 7

/** What the author wrote today and lately, in one novel or in all. */
export function getWritingStatsOverview(
  connection: Connection,
  input: { projectId?: string },
  env: Env = systemEnv,
): WritingStatsOverview {
  const today = localDateKey(env.now())
  // Reaches back far enough for a full streak that ends yesterday: days 1 to 366 before today. The
  // recent days are taken from the same rows.
  const days = readRange(connection, shiftDateKey(today, -STREAK_LOOKBACK_DAYS), today, input.projectId)
  const countOf = countByDate(days)
  return {
    date: today,
    todayNetWordCount: countOf(today),
    streakDays: computeStreakDays(days, today, STREAK_LOOKBACK_DAYS),
    recentDays: datesFrom(shiftDateKey(today, 1 - WRITING_STATS_RECENT_DAYS), today).map((date) => ({
      date,
      netWordCount: countOf(date),
    })),
    dailyTarget: getAppPreferences(connection).dailyWordTarget,
  }
}

export function getWritingMonth(connection: Connection, monthKey: string): WritingMonth {
  const { firstDate, lastDate } = monthRange(monthKey)
  return buildMonthCalendar(readRange(connection, firstDate, lastDate), monthKey)
}

/** Over all novels: the streak as every page shows it, and the longest that there ever was. */
export function readWritingStreaks(
  connection: Connection,
  today: string,
): { current: number; longest: number } {
  const days = readRange(connection, '', today)
  let streak = 0
  let longest = 0
  let next = ''
  // The rows are in order but have gaps, so a run goes on only if a date is the one expected after
  // the last counted day. Words on the 3rd, 4th and 6th give runs of 1, 2 and 1, and a longest of
  // 2. A day without gain leaves the expected date as it was, and the next gain starts again at 1.
  for (const { date, netWordCount } of days) {
    if (netWordCount <= 0) continue
    streak = date === next ? streak + 1 : 1
    longest = Math.max(longest, streak)
    next = shiftDateKey(date, 1)
  }
  // The current streak stops at 366 days, while the longest has no such limit.
  return { current: computeStreakDays(days, today, STREAK_LOOKBACK_DAYS), longest }
}

/** The days on which something was counted, in order, both ends included. */
function readRange(
  connection: Connection,
  firstDate: string,
  lastDate: string,
  projectId?: string,
): DayCount[] {
  // A blank ID means all novels. The null then removes both the condition and its value, so
  // placeholders and values stay equal in number.
  const id = projectId?.trim() || null
  return connection
    .prepare(
      `SELECT goal_date AS date, sum(net_word_count) AS netWordCount FROM daily_word_goals
       WHERE goal_date BETWEEN ? AND ? ${id ? 'AND project_id = ?' : ''}
       GROUP BY goal_date ORDER BY goal_date`,
    )
    .all(...[firstDate, lastDate, id].filter((value) => value !== null)) as DayCount[]
}

/** Days in a row on which words were gained. Today counts once it has words, and until then ends nothing. */
export function computeStreakDays(days: readonly DayCount[], today: string, maxDays = 366): number {
  const countOf = countByDate(days)
  let date = countOf(today) > 0 ? today : shiftDateKey(today, -1)
  let streak = 0
  // With 0 words today, 120 yesterday, 80 the day before and none before that, the walk starts
  // yesterday and returns 2. maxDays bounds it however long the history is.
  while (streak < maxDays && countOf(date) > 0) {
    streak += 1
    date = shiftDateKey(date, -1)
  }
  return streak
}

export function buildMonthCalendar(days: readonly DayCount[], monthKey: string): WritingMonth {
  const { firstDate, lastDate } = monthRange(monthKey)
  const countOf = countByDate(days)
  const month = datesFrom(firstDate, lastDate).map((date) => ({ date, netWordCount: countOf(date) }))
  // The largest count starts from 0, so a month in which words were only lost has a maximum of 0,
  // not a negative one.
  return {
    month: monthKey,
    firstWeekday: weekdayOf(firstDate),
    days: month,
    maxNetWordCount: Math.max(0, ...month.map(({ netWordCount }) => netWordCount)),
  }
}

/**
 * A date without a row counts as 0. Should a date occur twice, the later entry wins; readRange
 * groups by date and so yields each once.
 */
function countByDate(days: readonly DayCount[]): (date: string) => number {
  const counts = new Map(days.map(({ date, netWordCount }) => [date, netWordCount]))
  return (date) => counts.get(date) ?? 0
}

/**
 * Includes both ends, and is empty if the first date lies after the last.
 */
function datesFrom(firstDate: string, lastDate: string): string[] {
  const dates: string[] = []
  for (let date = firstDate; date <= lastDate; date = shiftDateKey(date, 1)) dates.push(date)
  return dates
}
