/*
 * Checks the two word counts against fixed examples. The local count also runs on generated texts
 * beside a slower count made with regular expressions, so that its single pass over the characters
 * can't drift from the rule.
 */
import { expect, test } from 'vitest'
import { localWordCount, qidianWordCount } from './word-count.ts'

// A point or comma parts numbers, so "3.14" is two words, while a single hyphen or apostrophe
// between letters joins them.
test.each([
  ['', 0],
  ['你好，world! ', 3],
  ['ラーメン', 4],
  ["don't stop", 2],
  ['rock’n’roll', 1],
  ['well-known', 1],
  ['a--b', 2],
  ["'a' -b- c", 3],
  ['3.14', 2],
  ['123,456', 2],
  ['café cafe\u0301', 2],
  ['か\u3099', 1],
  ['𠮷野家 𝒜b', 4],
  ['สวัสดีครับ', 2],
  ['abcสวัสดี好', 3],
])('counts the words of %j as %i', (text, count) => {
  expect(localWordCount(text)).toBe(count)
})

test('counts any text as the rule does step by step', () => {
  // Array.from keeps surrogate pairs whole; the lone surrogate at the end is there on purpose, as
  // are marks that may land behind any other character.
  const alphabet = Array.from("ab9é\u0301 -'’.，好ー々한か\u3099ไทยก๑\u0e31\u302e𠮷𝒜\n\ud800")
  let seed = 7
  // The fixed seed gives the same texts on each run, so a failure can be repeated. The products
  // stay far below 2^53 and are exact.
  const next = () => (seed = (seed * 48271) % 2147483647)
  for (let round = 0; round < 3000; round++) {
    const text = Array.from({ length: next() % 24 }, () => alphabet[next() % alphabet.length]).join('')
    expect(localWordCount(text), JSON.stringify(text)).toBe(countStepByStep(text))
  }
})

function countStepByStep(text: string): number {
  const eastAsian = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}ー々ゝゞヽヾ]/gu
  const thai = /\p{Script=Thai}[\p{Script=Thai}\p{M}]*/gu
  const word = /[\p{L}\p{N}\p{M}]+(?:[-'’][\p{L}\p{N}\p{M}]+)*/gu
  const segmenter = new Intl.Segmenter('th', { granularity: 'word' })
  const normalized = text.normalize('NFC')
  // A blank takes the character's place, or the letters beside it would run together: "a好b" is
  // three words, not two.
  const rest = normalized.replace(eastAsian, ' ')
  const thaiWords = [...rest.matchAll(thai)].flatMap(([run]) =>
    [...segmenter.segment(run)].filter((segment) => segment.isWordLike),
  )
  const words = rest.replace(thai, ' ').match(word) ?? []
  return [...normalized.matchAll(eastAsian)].length + thaiWords.length + words.length
}

// Marks count here, too: "Hello, 世界!" is one run of letters, a comma, two characters and an
// exclamation mark, so 5.
test.each([
  ['', 0],
  ['   ', 0],
  ['Hello, 世界!', 5],
  ['abc123 def', 2],
  ['第1章', 3],
  ['\u3000\ufeff\u00a0\u2028é', 1],
  ['𠮷a', 2],
])('counts the billed characters of %j as %i', (text, count) => {
  expect(qidianWordCount(text)).toBe(count)
})
