/*
 * Pins the ids and the normalised claim texts that `ledger-ids.ts` derives. The first test
 * compares digests with fixed values and checks that the parts of an id can't run into each other;
 * the second runs texts in several scripts through `normalizeClaimText`. A failing value means
 * that the rule changed, so updating the snapshot is no way to mend it.
 */
import { expect, test } from 'vitest'
import {
  deriveAwarenessChangeId,
  deriveClaimId,
  deriveEventLinkRelationRef,
  derivePlotlineEffectId,
  deriveRelationChangeId,
  deriveStanceChangeId,
  deriveStateDeltaId,
  normalizeClaimText,
} from './ledger-ids.ts'

// Rows with these ids lie on devices and in the cloud: a value that changes here tears their histories apart.
test('every device gives a row of the ledger the same id', () => {
  // The pairs with and without a chapter show that null takes part in the digest like any other
  // value.
  expect({
    state: deriveStateDeltaId('novel', 'chapter', 'asset', '位置'),
    timelessState: deriveStateDeltaId('novel', null, 'asset', '位置'),
    stance: deriveStanceChangeId('novel', 'chapter', 'character', 'claim'),
    awareness: deriveAwarenessChangeId('novel', 'chapter', 'character', 'event'),
    relation: deriveRelationChangeId('novel', 'ref', 'chapter'),
    timelessRelation: deriveRelationChangeId('novel', 'ref', null),
    effect: derivePlotlineEffectId('novel', 'plotline', 'chapter'),
    eventLink: deriveEventLinkRelationRef('novel', 'event', 'character', '参与'),
    claim: deriveClaimId('novel', '林晚已经离开'),
  }).toMatchInlineSnapshot(`
    {
      "awareness": "9b0ff778436e5013b87cac9280c276315e99ff6be7320eab1f613a3ecd3fe638",
      "claim": "813389d74dbd325d116d7ab1ae8f8f9df22cf27ec23e3f0351e7b51b80ceff03",
      "effect": "ed5fc9181fddb35bc605b4f3d91c5b9485ce0830467d07be7ef00c738cfb7f97",
      "eventLink": "bff4483539fec1d6d642c85f9d4773312725fa9497c011b812ed254bb58c349f",
      "relation": "e8c4a6d74d28e6797e7cad38a84aa55b4b5b532c827abfa0f239552f8f824c33",
      "stance": "09f5167dd7e3f174d6a5f42065f4dc165011ba296b6b7867caf73dbfd1a53be8",
      "state": "936ab2ff29c0295e474d5db7967b588f9488a79a561e9c6cef50e4ec228dd60d",
      "timelessRelation": "34b8b07711a96d28971914e088bb6979b24c8c140b297f7f922243fe202876ae",
      "timelessState": "9184a31fb04753e07822c383463663ef8f4d4b197c90039ee4428b3b8ad46b12",
    }
  `)
  // Joined by `","` without escaping, both lists would read `asset","a","b`. JSON escapes the
  // inner quotes, so the digests differ.
  expect(deriveStateDeltaId('novel', 'chapter', 'asset","a', 'b')).not.toBe(
    deriveStateDeltaId('novel', 'chapter', 'asset', 'a","b'),
  )
})

// Soft hyphens vanish without leaving a blank, while other punctuation becomes one, so "3.5" turns
// into "3 5". Blanks next to Chinese or Japanese are dropped, but those between Latin or Korean
// words stay.
test.each([
  ['The Queen  is dead.', 'the queen is dead'],
  [' “THE QUEEN” — is dead?! ', 'the queen is dead'],
  ['Thequeen is dead', 'thequeen is dead'],
  ['It’s his son’s', 'it s his son s'],
  ['Ｑｕｅｅｎ Ａｎｎｅ', 'queen anne'],
  ['Dra\u00adgon\u200b', 'dragon'],
  ['Cafe\u0301', 'caf\u00e9'],
  ['He owes 3.5', 'he owes 3 5'],
  ['林晚，已经\n离开～', '林晚已经离开'],
  ['他 是 King Arthur 的儿子', '他是king arthur的儿子'],
  ['ラーメン が 好き', 'ラーメンが好き'],
  ['그는 왕이다.', '그는 왕이다'],
  [' …——。！？ \u200b', ''],
])('the claim %j is compared as %j', (text, normalized) => {
  expect(normalizeClaimText(text)).toBe(normalized)
})
