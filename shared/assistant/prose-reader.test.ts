/*
 * Feeds growing prefixes of serialised arguments to a fresh reader and checks that the joined
 * returns equal the expected prose.
 */
import { expect, test } from 'vitest'
import { createProseReader } from './prose-reader.ts'

const written = [
  {
    what: 'a whole text',
    args: { kind: 'chapter', name: 'The "content": of it', content: '“Hobb?”\n\tNo \\ answer: 🌊 "é"' },
    prose: '“Hobb?”\n\tNo \\ answer: 🌊 "é"',
  },
  {
    what: 'passages, without what they replace',
    args: {
      edits: [{ oldText: 'newText', newText: 'One.' }, { oldText: 'b', newText: '' }, { newText: 'Two.' }],
    },
    prose: 'One.\n\n\n\nTwo.',
  },
]

test.each(written)('$what comes out the same, wherever its pieces end', ({ args, prose }) => {
  // `JSON.stringify` leaves é as it is; as a six-character escape, small pieces cut through it.
  const json = JSON.stringify(args, null, 1).replaceAll('é', String.raw`\u00e9`)
  for (const size of [1, 2, 3, 7, json.length]) {
    const readOn = createProseReader()
    let shown = ''
    // The bound lets the last prefix reach the end: length 10, size 3 gives 3, 6, 9, 12.
    for (let end = size; end < json.length + size; end += size) shown += readOn(json.slice(0, end))
    expect(shown).toBe(prose)
  }
})
