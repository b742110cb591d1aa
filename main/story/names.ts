import { comparableText, isWholeWord } from '../../shared/text/index.ts'

// How names are compared, and how they are found in a text. Whoever asks whether two names are one, or whether a
// chapter speaks of somebody, asks here.

/** Two names with the same comparable text are one. */
export const comparableName = (name: string): string => comparableText(name).trim()

/** Whether these texts hold all words of a query together, however they are written. Without a query all do. */
export function holdsWords(texts: readonly string[], query: string | null | undefined): boolean {
  if (!query) return true
  const given = texts.map(comparableText)
  return comparableName(query)
    .split(/\s+/)
    .every((word) => given.some((each) => each.includes(word)))
}

/**
 * Where each of these names first stands in the text; a name that it lacks is missing. Both are comparable texts.
 *
 * A name is looked for by that piece of it which is rarest in the text. So a thousand names that begin with "Captain"
 * cost no more than others, and most of those that the text lacks cost nothing.
 */
export function findNames(text: string, names: Iterable<string>): Map<string, number> {
  const wanted = { 2: new Set<string>(), 3: new Set<string>() }
  for (const name of names) if (isLongEnough(name)) wanted[name.length === 2 ? 2 : 3].add(name)
  const { buffer, byteOffset } = Buffer.from(text, 'utf16le')
  const units = new Uint16Array(buffer, byteOffset, text.length)
  const found = new Map<string, number>()
  if (wanted[2].size > 0) findByPieces(text, units, wanted[2], 2, found)
  if (wanted[3].size > 0) findByPieces(text, units, wanted[3], 3, found)
  return found
}

interface Sought {
  name: string
  /** Where in the name its rarest piece stands. */
  offset: number
}

/** Numbers two or three neighbouring units. Different pieces may share a number: it only says where to look. */
const pieceOf = (first: number, second: number, third: number): number =>
  (first * 961 + second * 31 + third) & 0xffff

function findByPieces(
  text: string,
  units: Uint16Array,
  names: ReadonlySet<string>,
  size: 2 | 3,
  found: Map<string, number>,
): void {
  const end = units.length - size + 1
  const pieceAt = (place: number) =>
    pieceOf(units[place]!, units[place + 1]!, size === 2 ? 0 : units[place + 2]!)
  const counts = new Uint32Array(0x10000)
  for (let place = 0; place < end; place++) counts[pieceAt(place)]!++

  const sought: Sought[][] = []
  /** For each piece where in `sought` its names are; 0 says that none is looked for by it. */
  const soughtBy = new Uint32Array(0x10000)
  for (const name of names) {
    let rarest = 0
    let offset = -1
    for (let place = 0; place <= name.length - size; place++) {
      const third = size === 2 ? 0 : name.charCodeAt(place + 2)
      const piece = pieceOf(name.charCodeAt(place), name.charCodeAt(place + 1), third)
      if (offset < 0 || counts[piece]! < counts[rarest]!) [rarest, offset] = [piece, place]
    }
    if (counts[rarest] === 0) continue
    soughtBy[rarest] ||= sought.push([])
    sought[soughtBy[rarest]! - 1]!.push({ name, offset })
  }

  for (let place = 0; place < end; place++) {
    const index = soughtBy[pieceAt(place)]!
    if (index === 0) continue
    for (const { name, offset } of sought[index - 1]!) {
      if (!found.has(name) && standsAt(text, name, place - offset)) found.set(name, place - offset)
    }
  }
}

/** Whether one comparable text holds another as a name, for a single look. */
export function holdsName(text: string, name: string): boolean {
  if (!isLongEnough(name)) return false
  for (let place = text.indexOf(name); place >= 0; place = text.indexOf(name, place + 1)) {
    if (standsAt(text, name, place)) return true
  }
  return false
}

/** A single character is found everywhere. */
const isLongEnough = (name: string): boolean => name.length > (name.codePointAt(0)! > 0xffff ? 2 : 1)

const standsAt = (text: string, name: string, place: number): boolean =>
  place >= 0 && text.startsWith(name, place) && isWholeWord(text, place, place + name.length)
