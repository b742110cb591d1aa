/*
 * Checks the wording of finished goals and of estimates on either side of midnight.
 */
import { expect, test } from 'vitest'
import type { Translate } from '../../../shell/index.ts'
import { formatEstimatedFinishTime } from './finish-time.ts'

const t: Translate = (key, values = {}) => [key.replace('dashboard.', ''), ...Object.values(values)].join(' ')

test('a goal that will be reached after midnight names the day', () => {
  // Months count from 0, so this is 9 April, and 31 minutes later it is 10 April.
  const evening = new Date(2031, 3, 9, 23, 30).getTime()
  const finish = (minutes: number) => formatEstimatedFinishTime(evening, minutes, t, 'zh-CN')
  expect(finish(0)).toBe('goal.completed')
  expect(finish(29)).toBe('goal.today 23:59')
  expect(finish(31)).toBe('04/10 00:01')
})
