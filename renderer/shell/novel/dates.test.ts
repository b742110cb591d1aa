/*
 * Checks that dates are told by calendar days: two minutes across midnight already make a
 * yesterday.
 */
import { expect, test } from 'vitest'
import type { Translate } from '../i18n/use-translation.ts'
import { formatFriendlyDate } from './dates.ts'

/**
 * Shows key and values in place of a translation, so no language has to be loaded.
 */
const t: Translate = (key, values = {}) => [key.replace('dashboard.', ''), ...Object.values(values)].join(' ')

/** In the zone of this computer, whichever that is. */
const at = (time: string) => new Date(time).getTime()

// The third date is three days back, but in another year, so it is written out in full.
test.each([
  ['2031-04-09T00:01', '2031-04-09T23:30', 'date.today 00:01'],
  ['2031-04-08T23:59', '2031-04-09T00:01', 'date.yesterday 23:59'],
  ['2031-01-02T08:00', '2031-04-09T08:00', 'date.monthDay 1 2'],
  ['2030-12-30T08:00', '2031-01-02T08:00', '2030-12-30'],
  ['2023-04-07T08:00', '2031-04-09T08:00', '2023-4-7'],
  ['', '2031-04-09T08:00', 'date.none'],
])('%s, seen at %s: %s', (then, now, text) => {
  expect(formatFriendlyDate(then ? at(then) : 0, t, at(now))).toBe(text)
})
