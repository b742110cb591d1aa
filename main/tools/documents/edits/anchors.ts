import type { ToolInputIssue } from '../../../../shared/assistant/tool-input/index.ts'
import { placesInGiven } from '../../../../shared/text/index.ts'
import { DocumentError } from '../../../assistant/calls/index.ts'
import { type AnchorCandidate, closestAnchor } from './closest.ts'
import { normalizeEscapedProse } from './escapes.ts'
import { type Level, LEVELS, Projection } from './projection.ts'

/** What had to be overlooked to find a passage; `trimmed` also takes the white space around it away. */
export type AnchorStrategy = 'exact' | Level | 'trimmed'

export interface AnchorMatch {
  start: number
  end: number
  matchedBy: AnchorStrategy
}

/** A text in which passages are looked for, projected once for each level that one of them needs. */
export class AnchorText {
  /** Some keyboards write a letter and its accent one after the other. Here they are one, as models write them. */
  readonly text: string
  /** Answers where a place is in the text as it was given. */
  readonly placeOf: (place: number) => number
  readonly #projections = new Map<Level, Projection>()

  constructor(given: string) {
    this.text = given.normalize('NFC')
    this.placeOf = placesInGiven(given)
  }

  at(level: Level): Projection {
    const projection = this.#projections.get(level) ?? new Projection(this.text, level)
    this.#projections.set(level, projection)
    return projection
  }
}

/**
 * Where a passage stands for the first time, and whether it stands there alone. The first way of reading that finds it
 * decides. Undefined when none does.
 */
export function findPassage(
  source: AnchorText,
  passage: string,
): (AnchorMatch & { isUnique: boolean }) | undefined {
  const { text, placeOf } = source
  const wanted = passage.normalize('NFC')
  const exact = wanted ? text.indexOf(wanted) : -1
  if (exact >= 0) {
    const isUnique = !text.includes(wanted, exact + 1)
    return { start: placeOf(exact), end: placeOf(exact + wanted.length), matchedBy: 'exact', isUnique }
  }
  const anchor = normalizeEscapedProse(wanted)
  const trimmed = anchor.trim()
  const readings = [
    ...LEVELS.map((level) => ({ matchedBy: level, level, words: anchor })),
    { matchedBy: 'trimmed', level: 'punctuation', words: trimmed === anchor ? '' : trimmed },
  ] as const
  for (const { matchedBy, level, words } of trimmed ? readings : []) {
    const needle = words && new Projection(words, level).text
    const projection = source.at(level)
    const at = needle ? projection.text.indexOf(needle) : -1
    if (at < 0) continue
    const isUnique = !projection.text.includes(needle, at + 1)
    const [start, end] = [projection.starts[at]!, projection.ends[at + needle.length - 1]!]
    return { start: placeOf(start), end: placeOf(end), matchedBy, isUnique }
  }
  return undefined
}

/** All places where it stands letter by letter, behind one another. */
export function findEverywhere({ text, placeOf }: AnchorText, passage: string): AnchorMatch[] {
  const wanted = passage.normalize('NFC')
  const places: AnchorMatch[] = []
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length))
    places.push({ start: placeOf(at), end: placeOf(at + wanted.length), matchedBy: 'exact' })
  return places
}

/** The one place where a passage stands. One that occurs twice is refused: nobody guesses which one was meant. */
export function findDocumentAnchor(source: AnchorText, oldText: string, index: number): AnchorMatch {
  const found = findPassage(source, oldText)
  if (!found) return refuseMissing(index, closestAnchor(source.text, normalizeEscapedProse(oldText)))
  const { isUnique, ...match } = found
  return isUnique ? match : refuseAmbiguous(index)
}

const fieldOf = (index: number): string => `edits.${index}.oldText`

function refuseAmbiguous(index: number): never {
  const code = 'ANCHOR_AMBIGUOUS'
  throw new DocumentError(code, 'No edits saved. Use a longer unique anchor.', {
    issues: [{ code, field: fieldOf(index), message: 'More than one matching passage.' }],
  })
}

function refuseMissing(index: number, candidate: AnchorCandidate): never {
  const code = 'ANCHOR_NOT_FOUND'
  const issue: ToolInputIssue & { candidate: AnchorCandidate } = {
    code,
    field: fieldOf(index),
    message: 'Original passage not found.',
    candidate,
  }
  throw new DocumentError(code, 'No edits saved. Use the candidate original text to correct the anchor.', {
    issues: [issue],
  })
}
