/*
 * Checks how splitSentences cuts a text, and that the places it reports lead back to the same
 * words.
 */
import { expect, test } from 'vitest'
import { splitSentences } from './sentences.ts'

test.each([
  [
    'Mr. Darcy bowed. “Is Mrs. Hurst in?” said she. “No.”',
    ['Mr. Darcy bowed.', '“Is Mrs. Hurst in?” said she.', '“No.”'],
  ],
  [
    'J. R. Hart paid 3.50 at No. 7, etc. Then he left... Or did he?! "Yes!" He did',
    ['J. R. Hart paid 3.50 at No. 7, etc.', 'Then he left...', 'Or did he?!', '"Yes!"', 'He did'],
  ],
  ['1. Lamp oil\n  \n2. Bread', ['1. Lamp oil', '2. Bread']],
  ['　　她……她走了。“真的吗？！”他问道。雨停了', ['她……她走了。', '“真的吗？！”', '他问道。', '雨停了']],
  ['“我不知道……”他说。好!走吧.', ['“我不知道……”', '他说。', '好!', '走吧.']],
  ['정말요? 네. 갔어요.', ['정말요?', '네.', '갔어요.']],
])('%j has its sentences', (text, expected) => {
  // An offset other than zero shows that it is added to the places. "2. Bread" stands at 15 in its
  // text and must start at 20, though the blank line before it gives no sentence.
  const sentences = splitSentences(text, 5)
  expect(sentences.map((sentence) => sentence.text)).toEqual(expected)
  for (const { start, end, text: words } of sentences) expect(text.slice(start - 5, end - 5)).toBe(words)
})
