/*
 * Checks on small hand-made deltas that mixed content lists split into words and thoughts, and
 * that calls sharing one index are numbered apart.
 */
import { expect, test } from 'vitest'
import { createCallNumbers, wordsOf } from './chat-deltas.ts'

test('thoughts and words are told apart where both come in one list', () => {
  const thinking = [
    { type: 'text', text: 'It ' },
    { type: 'text', text: 'rains.' },
  ]
  const content = [
    { type: 'thinking', thinking },
    { type: 'text', text: 'Rain fell.' },
  ]
  expect(wordsOf({ content } as never)).toEqual({ content: 'Rain fell.', reasoning_content: 'It rains.' })
  expect(wordsOf({ refusal: 'No.' })).toEqual({ content: 'No.' })
})

test('calls stay apart where all of them have the same number', () => {
  const numberOf = createCallNumbers()
  const first = { index: 0, id: 'a', function: { name: 'look', arguments: '{' } }
  const second = { ...first, id: 'b' }
  const more = { index: 0, function: { arguments: '}' } }
  // The last piece has no id, so it belongs to the call opened latest under index 0, which is
  // number 1.
  expect([first, first, more, second, more].map(numberOf)).toEqual([0, 0, 0, 1, 1])
})
