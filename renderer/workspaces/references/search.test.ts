/*
 * Feeds raw address fields to `parseReferencesSearch` and compares what survives.
 */
import { expect, test } from 'vitest'
import { parseReferencesSearch } from './search.ts'

const id = '0b2c7e0a-5d6f-4a1b-9c3d-2e4f6a8b0c1d'

// An overlong query is cut to 300 characters, whereas an overlong chart name or id is dropped:
// `${id}0` has 37 characters instead of 36.
test.each([
  [
    { view: 'templates', template: id },
    { view: 'templates', template: id },
  ],
  [{ template: 'new' }, { template: 'new' }],
  [{ view: 'elsewhere', template: `${id}0`, report: 7 }, {}],
  [{ libraryPage: 3 }, { libraryPage: 3 }],
  [{ libraryPage: 2.5 }, {}],
  [{ libraryPage: 0 }, {}],
  [{ researchQuery: 'a'.repeat(400) }, { researchQuery: 'a'.repeat(300) }],
  [
    { market: 'all', officialOnly: true, chart: 'most-read', snapshot: id },
    { market: 'all', officialOnly: true, chart: 'most-read', snapshot: id },
  ],
  [{ market: 'fr-FR', officialOnly: 'true', chart: 'Most', snapshot: 'latest', rankingUnavailable: 1 }, {}],
  [{ chart: 'a'.repeat(61) }, {}],
  [{ templateSection: '' }, {}],
  [{ templatePages: [id, 4, 'a'.repeat(1000)] }, { templatePages: [id] }],
])('of the address %j the page keeps %j', (search, kept) => {
  // `toEqual` treats a key holding undefined like an absent one.
  expect(parseReferencesSearch(search)).toEqual(kept)
})
