/*
 * Checks that a name is found only where it stands as a whole word, and at its first such place.
 * The table brings text and name into comparable form before the search, the random test holds
 * findNames against holdsName, and the last test leads a place back to the text as given.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { comparableText, placesInGiven } from '../../shared/text/index.ts'
import { comparableName, findNames, holdsName } from './names.ts'

const find = (text: string, name: string): number | undefined =>
  findNames(comparableText(text), [comparableName(name)]).get(comparableName(name))

// 'ham' also sits inside 'Abraham' and 'ashamed', but the first whole word is at 23. A single
// character is not sought, even one that takes two units, as in the '𠮷' row.
test.each<[text: string, name: string, place: number | undefined]>([
  ['Abraham was ashamed of Ham.', 'ham', 23],
  ['Shem, HAM, and Japheth', 'Ham', 6],
  ['Hamlet spoke', 'Ham', undefined],
  ['昨夜李明走了', '李明', 2],
  ['Ада и Адам', 'адам', 6],
  ['철수가 왔다', '철수', 0],
  ['见Ada来了', 'Ada', 1],
  ['R2D2', 'R2', undefined],
  ['It was O’Brien.', "O'Brien", 7],
  ['ＡＤＡ来了', 'Ada', 0],
  ['约翰·史密斯', '约翰•史密斯', 0],
  ['Élodie', 'E\u0301lodie', 0],
  ['昭来了', '昭', undefined],
  ['𠮷来了', '𠮷', undefined],
  ['นา', 'น', undefined],
])('in %j stands %j at %j', (text, name, place) => {
  expect(find(text, name)).toBe(place)
})

test('many names are found as each one would be alone', () => {
  // So few letters make hits, overlaps and word edges frequent in random texts.
  const text = fc.string({ unit: fc.constantFrom('a', 'b', 'c', ' ', '李', '明', "'"), maxLength: 60 })
  const names = fc.array(
    text.filter((name) => name.length < 5),
    { maxLength: 12 },
  )
  fc.assert(
    fc.property(text, names, (words, given) => {
      const found = findNames(words, given)
      for (const name of given) {
        expect(found.has(name)).toBe(holdsName(words, name))
        const place = found.get(name)
        if (place === undefined) continue
        expect(words.startsWith(name, place)).toBe(true)
        // Without the last unit of the hit the name must not be found, which proves that no
        // earlier place was passed over.
        expect(holdsName(words.slice(0, place + name.length - 1), name)).toBe(false)
      }
    }),
    { numRuns: 1000 },
  )
})

test('places are those of the text as it was given, however its letters are put together', () => {
  // Letters made of several units, and one that grows in lower case, can shift places between the
  // comparable text and this one.
  const taken = '　Cafe\u0301 \u1100\u1161\u11ab, İda and Ada'
  const place = findNames(comparableText(taken), ['ada']).get('ada')!
  const placeInGiven = placesInGiven(taken)
  expect(taken.slice(placeInGiven(place), placeInGiven(place + 3))).toBe('Ada')
})
