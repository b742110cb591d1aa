// What a text states, one plain paragraph each. The assistant may remember a whole paragraph of the author's, never a
// part of one, and nothing that the author only quotes: blocks of code, citations, words in quotation marks.

const FENCE = /^ {0,3}(`{3,}|~{3,})/
const NO_STATEMENT = /^(\s*$| {0,3}>| {4}|\t)/
const QUOTED = /^["“‘'`<{]/

export const normalizeBlanks = (text: string): string => text.trim().replace(/\s+/g, ' ')

export function statementsOf(text: string): string[] {
  const paragraphs: string[][] = [[]]
  let fence: string | undefined
  for (const line of text.split(/\r?\n/)) {
    const mark = FENCE.exec(line)?.[1]?.[0]
    if (mark && (fence === undefined || fence === mark)) {
      fence = fence === undefined ? mark : undefined
      paragraphs.push([])
    } else if (fence === undefined) {
      if (NO_STATEMENT.test(line)) paragraphs.push([])
      else paragraphs.at(-1)!.push(line)
    }
  }
  return paragraphs
    .map((lines) => normalizeBlanks(lines.join('\n')))
    .filter((paragraph) => paragraph && !QUOTED.test(paragraph))
}
