/*
 * Tests goals, streaks, statistics and the activity log against a fresh database in which one
 * novel, 'p', exists. Time comes from the variable `now`, which the tests move by hand, so days
 * and timestamps can be compared exactly. Rows are mostly written straight into the tables to set
 * up a past, and the public functions are then asked what they make of it.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import { localDateKey, monthRange, shiftDateKey } from './dates.ts'
import {
  applyDailyWordDelta,
  getGlobalStats,
  getHomeDashboardSnapshot,
  getTodayGoal,
  getWritingStatsOverview,
  listActivities,
  updateGoalTarget,
  upsertEditActivity,
} from './index.ts'
import { buildMonthCalendar, computeStreakDays, getWritingMonth } from './writing-stats.ts'

let connection: Connection
let now: number
/**
 * Reads `now` at each call, so a test that changes the variable moves the clock for later calls.
 * The IDs still come from the system.
 */
const env: Env = { ...systemEnv, now: () => now }
/**
 * Without a Z the text is read as local time, as `localDateKey` reads it, and noon keeps well away
 * from either edge of the day.
 */
const day = (key: string) => new Date(`${key}T12:00:00`).getTime()

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  connection.exec("INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0)")
  now = day('2031-04-09')
})

/**
 * The date serves as the row's ID as well. `net` follows `current` unless a test needs the two to
 * differ.
 */
function insertGoal(date: string, target: number, current: number, streak = 0, net = current): void {
  connection
    .prepare(
      `INSERT INTO daily_word_goals (
         id, project_id, goal_date, target_word_count, current_word_count, streak_days, net_word_count,
         created_at, updated_at
       ) VALUES (?, 'p', ?, ?, ?, ?, ?, 0, 0)`,
    )
    .run(date, date, target, current, streak, net)
}

type GoalRow = Parameters<typeof insertGoal>
// Each case holds the rows that came before, then the target and the streak expected today. One
// word short of 1500 ends the streak, and so does a gap, but the target is carried over in both.
test.each<[string, GoalRow[], number, number]>([
  ['nothing before', [], 2000, 0],
  ['yesterday met', [['2031-04-08', 1500, 1500, 4]], 1500, 4],
  ['yesterday missed', [['2031-04-08', 1500, 1499, 4]], 1500, 0],
  ['a gap', [['2031-04-06', 1800, 1800, 4]], 1800, 0],
])('a new goal after %s', (_name, before, targetWordCount, streakDays) => {
  for (const row of before) insertGoal(...row)
  // Looking without `autoCreate` must not make a row.
  expect(getTodayGoal(connection, 'p', false, env)).toBeNull()
  const goal = getTodayGoal(connection, 'p', true, env)
  expect(goal).toMatchObject({ goalDate: '2031-04-09', targetWordCount, currentWordCount: 0, streakDays })
  // Equal down to the random ID, which shows that the second look found the first row and made no
  // other.
  expect(getTodayGoal(connection, 'p', true, env)).toEqual(goal)
})

test('words move the goal over its target and back', () => {
  insertGoal('2031-04-09', 2000, 1900, 2)
  const met = { currentWordCount: 2200, estimatedFinishTime: now, streakDays: 3 }
  // 1900 + 300 passes 2000, so the day is stamped and the streak goes from 2 to 3; taking 500 away
  // undoes both.
  expect(applyDailyWordDelta(connection, 'p', 300, env)).toMatchObject(met)
  const missed = { currentWordCount: 1700, estimatedFinishTime: null, streakDays: 2 }
  expect(applyDailyWordDelta(connection, 'p', -500, env)).toMatchObject(missed)
  expect(applyDailyWordDelta(connection, 'p', -5000, env)?.currentWordCount).toBe(0)
  // The count stopped at 0, but the net went on: 1900 + 300 - 500 - 5000 = -3300.
  expect(connection.prepare('SELECT net_word_count FROM daily_word_goals').pluck().get()).toBe(-3300)
  expect(applyDailyWordDelta(connection, ' ', 5, env)).toBeNull()
})

test('a new target decides whether the day is done, not the streak', () => {
  insertGoal('2031-04-09', 2000, 1900, 2)
  // The 1900 words already suffice for 1500, so the day is done at once, yet the streak stays at 2
  // because no words crossed the target.
  expect(updateGoalTarget(connection, 'p', 1500, env)).toMatchObject({
    estimatedFinishTime: now,
    streakDays: 2,
  })
  // The clock moves on to show that a goal still met keeps its first finish time instead of taking
  // a new one.
  now += 1
  expect(updateGoalTarget(connection, 'p', 1600, env)).toMatchObject({ estimatedFinishTime: now - 1 })
  expect(updateGoalTarget(connection, 'p', 3000, env)).toMatchObject({
    estimatedFinishTime: null,
    streakDays: 2,
  })
  expect(() => updateGoalTarget(connection, 'p', -1, env)).toThrow('Target word count must be non-negative.')
})

test('one session of editing one chapter is one activity', () => {
  const edit = { projectId: 'p', chapterId: 'c', editingSessionId: 's' }
  upsertEditActivity(connection, { ...edit, aiTagged: false }, env)
  now += 5
  upsertEditActivity(connection, { ...edit, aiTagged: true }, env)
  // Matching an array also compares its length, so a second row would fail here.
  expect(listActivities(connection, 'p')).toMatchObject([
    { title: 'AI updated chapter content', createdAt: now },
  ])
})

// A today without words does not break the streak, which then counts from yesterday. A day with a
// net of 0 or less does not count, and neither does one still to come.
test.each([
  [{ '2031-04-08': 5, '2031-04-07': 3 }, 2],
  [{ '2031-04-09': 0, '2031-04-08': 5, '2031-04-07': 3 }, 2],
  [{ '2031-04-09': 10, '2031-04-08': 0 }, 1],
  [{ '2031-04-08': -20 }, 0],
  [{ '2031-04-10': 7, '2031-04-07': 3 }, 0],
])('the streak of %o is %i', (nets, streak) => {
  const days = Object.entries(nets).map(([date, netWordCount]) => ({ date, netWordCount }))
  expect(computeStreakDays(days, '2031-04-09')).toBe(streak)
})

test('days are counted on the calendar, whatever the clocks do', () => {
  expect(localDateKey(new Date(2031, 0, 2, 23, 59).getTime())).toBe('2031-01-02')
  // A Sunday on which clocks go forward in much of Europe; adding 24 hours in local time could go
  // astray there.
  expect(shiftDateKey('2031-03-30', 1)).toBe('2031-03-31')
  // 2032 is a leap year, so the day before 1 March is the 29th.
  expect(shiftDateKey('2032-03-01', -1)).toBe('2032-02-29')
  expect(monthRange('2024-02')).toEqual({ firstDate: '2024-02-01', lastDate: '2024-02-29' })
  expect(monthRange('2023-12').lastDate).toBe('2023-12-31')
  expect(() => monthRange('2023-13')).toThrow('Invalid month key: 2023-13')
})

test('the overview and the month show net words', () => {
  insertGoal('2031-04-08', 2000, 100, 0, 100)
  // Count and net differ on purpose: 50 words stand in the count, but the results below must show
  // -20.
  insertGoal('2031-04-02', 2000, 50, 0, -20)
  const overview = getWritingStatsOverview(connection, { projectId: 'p' }, env)
  expect(overview).toMatchObject({ date: '2031-04-09', todayNetWordCount: 0, streakDays: 1 })
  // Seven days ending today, 3 to 9 April, with days lacking a row filled in as 0. The 100 of the
  // 8th is last but one, and the 2nd falls just outside.
  expect(overview.recentDays.map(({ netWordCount }) => netWordCount)).toEqual([0, 0, 0, 0, 0, 100, 0])
  expect(getWritingStatsOverview(connection, { projectId: 'other' }, env).streakDays).toBe(0)

  const month = getWritingMonth(connection, '2031-04')
  // 1 April 2031 is a Tuesday, hence 2.
  expect(month).toMatchObject({ firstWeekday: 2, maxNetWordCount: 100 })
  expect(month.days).toHaveLength(30)
  expect(month.days[1]).toEqual({ date: '2031-04-02', netWordCount: -20 })
  // With only a negative day in the month the maximum is 0, not -20.
  expect(buildMonthCalendar([{ date: '2031-04-02', netWordCount: -20 }], '2031-04').maxNetWordCount).toBe(0)
})

test('looking at home does not end the streak', () => {
  insertGoal('2031-04-08', 2000, 100)
  insertGoal('2031-04-07', 2000, 100)
  // Makes today's row with no words in it, which must not count as a day without writing: the 7th
  // and 8th still give 2.
  getTodayGoal(connection, 'p', true, env)
  expect(getGlobalStats(connection, env).consecutiveWritingDays).toBe(2)
})

test('home sums what is live and compares spans of equal length', () => {
  // The last seven days hold 300 words and the seven before them 500, so the change is -200. 26
  // March lies one day before both spans. The 2nd and 3rd are neighbours and make the longest
  // streak of 2.
  insertGoal('2031-04-03', 2000, 300)
  insertGoal('2031-04-02', 2000, 500)
  insertGoal('2031-03-26', 2000, 900)
  // The total is 10 + 20 + 80 = 110: an archived novel counts, a deleted chapter or novel does
  // not. The deleted 'c3' has the latest update, yet 'c2' must come out as the latest chapter.
  connection.exec(`
    INSERT INTO projects (id, title, status, created_at, updated_at, deleted_at) VALUES
      ('old', 'Ebb', 'archived', 0, 0, NULL), ('gone', 'Mud', 'writing', 0, 0, 1);
    INSERT INTO chapters (id, project_id, title, word_count, created_at, updated_at, deleted_at) VALUES
      ('c1', 'p', 'One', 10, 0, 5, NULL), ('c2', 'p', 'Two', 20, 0, 9, NULL), ('c3', 'p', 'Out', 40, 0, 99, 1),
      ('c4', 'old', 'Old', 80, 0, 0, NULL), ('c5', 'gone', 'Gone', 160, 0, 0, NULL);
  `)
  const generation = connection.prepare(
    `INSERT INTO activity_logs (id, activity_type, title, created_at) VALUES (?, 'ai_generation', '', ?)`,
  )
  // The index serves as the ID. Days 1 and 29 fall in the last thirty, 31, 40 and 59 in the thirty
  // before, so the change is 2 - 3 = -1. Day 61 counts only towards the total of 6.
  for (const [id, daysAgo] of [1, 29, 31, 40, 59, 61].entries())
    generation.run(id, now - daysAgo * 86_400_000)

  const snapshot = getHomeDashboardSnapshot(connection, env)
  expect(snapshot.stats).toEqual({
    totalWordCount: 110,
    totalWordCountDelta: 300,
    newWordsThisWeek: 300,
    newWordsThisWeekDelta: -200,
    activeNovelsCount: 1,
    activeNovelsDrafting: 1,
    activeNovelsFinished: 0,
    consecutiveWritingDays: 0,
    longestStreakDays: 2,
    aiGenerationCount: 6,
    aiGenerationDelta: -1,
  })
  expect(snapshot.projects.map(({ id }) => id)).toEqual(['old', 'p'])
  expect(snapshot.progressByProjectId.p).toEqual({
    projectId: 'p',
    latestChapterId: 'c2',
    latestChapterTitle: 'Two',
    totalChapterCount: 2,
  })
})
