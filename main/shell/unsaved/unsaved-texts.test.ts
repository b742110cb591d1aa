/*
 * Checks on an empty database that a kept text gives way only to a later one, and that the trace
 * of an ended text is dropped in time.
 */
import { expect, test } from 'vitest'
import { createEmptyAccountDatabase, systemEnv } from '../../runtime/index.ts'
import { keepUnsavedTexts, listUnsavedTexts } from './unsaved-texts.ts'

test('the latest word counts, also that there is none any more', () => {
  const db = createEmptyAccountDatabase()
  const keep = (key: string, keptAt: number, json: string | null, now = keptAt) =>
    keepUnsavedTexts(db, [{ key, keptAt, json }], { ...systemEnv, now: () => now })
  keep('idea', 2, '"A lamp"')
  keep('idea', 1, '"A"')
  keep('outline', 3, '"Rain"')
  keep('outline', 4, null)
  // This request was overtaken: 3 is not later than 4, so the ended text does not return.
  keep('outline', 3, '"Rain"')
  expect(listUnsavedTexts(db)).toEqual([
    { key: 'idea', keptAt: 2, json: '"A lamp"' },
    { key: 'outline', keptAt: 4, json: null },
  ])
  const aYear = 365 * 24 * 60 * 60 * 1000
  // The clock now stands at a year. The outline ended at 4, more than 30 days ago, and goes; the
  // idea is older but still has words, so it stays.
  keep('title', aYear, '"Fog"')
  expect(listUnsavedTexts(db).map(({ key }) => key)).toEqual(['idea', 'title'])
})
