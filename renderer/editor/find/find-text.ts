import { comparableText, isWholeWord, placesInGiven, unifySpelling } from '../../../shared/text/index.ts'

export interface FindQuery {
  text: string
  isWholeWords: boolean
}

/**
 * Where a text stands in a line, without overlaps. Small letters also find capitals; whoever types a capital means it, so
 * that a man called Will can be renamed.
 */
export function findText(line: string, { text, isWholeWords }: FindQuery): { start: number; end: number }[] {
  const unify = hasCapital(text) ? unifySpelling : comparableText
  const [wanted, given] = [unify(text), unify(line)]
  const found: { start: number; end: number }[] = []
  if (wanted === '') return found
  let placeInLine: ReturnType<typeof placesInGiven> | undefined
  for (let at = given.indexOf(wanted); at >= 0; at = given.indexOf(wanted, at + wanted.length)) {
    if (isWholeWords && !isWholeWord(given, at, at + wanted.length)) continue
    placeInLine ??= placesInGiven(line)
    found.push({ start: placeInLine(at), end: placeInLine(at + wanted.length) })
  }
  return found
}

const hasCapital = (text: string) => text !== text.toLowerCase()

/** A replacement typed in small letters gets the capital of what it takes the place of. */
export function fitCapital(replacement: string, found: string, query: string): string {
  const [first = ''] = found
  const isCapital = first !== first.toLowerCase()
  return isCapital && !hasCapital(query)
    ? replacement.replace(/^./u, (letter) => letter.toUpperCase())
    : replacement
}
