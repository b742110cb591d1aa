import { offsetIn, proseOf } from '../../../../../shared/document/index.ts'
import type { ProsePassage } from '../../../../editor/index.ts'

/** Words of a chapter, and where any stretch of them stands in its plain text: so mentions are noted. */
export interface NotedPassage {
  text: string
  noteOf: (start: number, end: number) => { textRangeStart: number; textRangeEnd: number }
}

export function notePassage(plainText: string, { text, place }: ProsePassage): NotedPassage {
  const begin = offsetIn(proseOf(plainText), place)
  return {
    text,
    noteOf: (start, end) => ({
      textRangeStart: plainOffset(plainText, begin + start),
      textRangeEnd: plainOffset(plainText, begin + end),
    }),
  }
}

/** Plain text has two breaks where prose has one. */
function plainOffset(plainText: string, proseOffset: number): number {
  let at = 0
  for (let passed = 0; passed < proseOffset; passed++) at += plainText.startsWith('\n\n', at) ? 2 : 1
  return at
}
