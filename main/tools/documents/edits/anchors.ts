import type { ToolInputIssue } from '../../../../shared/assistant/tool-input/index.ts'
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
  readonly text: string
  readonly #projections = new Map<Level, Projection>()

  constructor(text: string) {
    this.text = text
  }

  at(level: Level): Projection {
    const projection = this.#projections.get(level) ?? new Projection(this.text, level)
    this.#projections.set(level, projection)
    return projection
  }
}

/**
 * The one place where a passage stands. The first way of reading that finds it decides: a passage that occurs twice is
 * refused, and nobody guesses which one was meant.
 */
export function findDocumentAnchor(source: AnchorText, oldText: string, index: number): AnchorMatch {
  const { text } = source
  const exact = text.indexOf(oldText)
  if (exact >= 0) {
    if (text.includes(oldText, exact + 1)) refuseAmbiguous(index)
    return { start: exact, end: exact + oldText.length, matchedBy: 'exact' }
  }
  const anchor = normalizeEscapedProse(oldText)
  const trimmed = anchor.trim()
  const readings = [
    ...LEVELS.map((level) => ({ matchedBy: level, level, wanted: anchor })),
    { matchedBy: 'trimmed', level: 'punctuation', wanted: trimmed === anchor ? '' : trimmed },
  ] as const
  for (const { matchedBy, level, wanted } of trimmed ? readings : []) {
    const needle = wanted && new Projection(wanted, level).text
    const projection = source.at(level)
    const at = needle ? projection.text.indexOf(needle) : -1
    if (at < 0) continue
    if (projection.text.includes(needle, at + 1)) refuseAmbiguous(index)
    return { start: projection.starts[at]!, end: projection.ends[at + needle.length - 1]!, matchedBy }
  }
  return refuseMissing(index, closestAnchor(text, anchor))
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
