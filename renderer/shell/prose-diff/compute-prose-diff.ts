import { type ChangeObject, diffArrays, diffChars, diffWords } from 'diff'
import { splitSentences } from '../../../shared/text/index.ts'
import { pairParagraphs } from './pair-paragraphs.ts'

/** A piece of a paragraph that was there before, is there now, or both. */
export interface ProseSegment {
  value: string
  added?: true
  removed?: true
}

/** One paragraph as the comparison shows it. */
export interface ProseRow {
  /** Its place, counted from 0. */
  id: number
  changed: boolean
  segments: ProseSegment[]
  /** A blank line that has come or gone. It ends a scene, so it is never a matter of layout. */
  isBlank?: true
}

/** Beyond these a comparison would take longer than anyone wants to wait, and say nothing. */
const MAX_PARAGRAPH_EDITS = 800
const MAX_TEXT_EDITS = 400
const MAX_PAIR_LENGTH = 16_000

/**
 * Says paragraph by paragraph what became of a text. Row by row, and with steps that say nothing yet, so that whoever draws
 * it can stop in between: a chapter that was written anew has a lot to compare.
 */
export function* compareProse(before: string, after: string): Generator<Omit<ProseRow, 'id'> | void> {
  const [old, now] = [paragraphsOf(before), paragraphsOf(after)]
  let waiting: PairedRow[] = []
  for (const row of pairedRows(old.texts, now.texts)) {
    if (!row) {
      yield
      continue
    }
    waiting.push(row)
    // Between two paragraphs that both texts have, a blank line may only have come to stand elsewhere.
    if (row.from === undefined || row.to === undefined) continue
    yield* withBlankLines(waiting, old.blanks, now.blanks)
    waiting = []
  }
  yield* withBlankLines(waiting, old.blanks, now.blanks)
}

interface PairedRow extends Omit<ProseRow, 'id'> {
  /** Which paragraph of the old and of the new text it is. */
  from?: number
  to?: number
}

function* pairedRows(old: readonly string[], now: readonly string[]): Generator<PairedRow | void> {
  const blocks: ChangeObject<string[]>[] = diffArrays([...old], [...now], {
    maxEditLength: MAX_PARAGRAPH_EDITS,
  }) ?? [
    { value: [...old], removed: true, added: false, count: old.length },
    { value: [...now], removed: false, added: true, count: now.length },
  ]
  let [from, to] = [0, 0]
  for (let at = 0; at < blocks.length; at++) {
    const { value, removed, added } = blocks[at]!
    const next = blocks[at + 1]
    if (removed && next?.added) {
      for (const [was, is] of yield* pairParagraphs(value, next.value)) {
        yield {
          changed: true,
          segments: compareParagraphs(was ?? '', is ?? ''),
          ...(was !== undefined && { from: from++ }),
          ...(is !== undefined && { to: to++ }),
        }
      }
      at++
    } else {
      for (const paragraph of value) {
        const segment = { value: paragraph, ...(added && { added }), ...(removed && { removed }) }
        yield {
          changed: added || removed,
          segments: [segment as ProseSegment],
          ...(!added && { from: from++ }),
          ...(!removed && { to: to++ }),
        }
      }
    }
  }
}

function* withBlankLines(
  rows: readonly PairedRow[],
  old: ReadonlySet<number>,
  now: ReadonlySet<number>,
): Generator<Omit<ProseRow, 'id'>> {
  const goesAt = rows.flatMap(({ from }, at) => (from !== undefined && old.has(from) ? at : []))
  const comesAt = rows.flatMap(({ to }, at) => (to !== undefined && now.has(to) ? at : []))
  const stay = Math.min(goesAt.length, comesAt.length)
  const [gone, come] = [goesAt.slice(stay), comesAt.slice(stay)]
  for (const [at, { changed, segments }] of rows.entries()) {
    if (gone.includes(at)) yield { changed: true, isBlank: true, segments: [{ value: '', removed: true }] }
    if (come.includes(at)) yield { changed: true, isBlank: true, segments: [{ value: '', added: true }] }
    yield { changed, segments }
  }
}

export const computeProseDiff = (before: string, after: string): ProseRow[] =>
  [...compareProse(before, after)].filter((row) => row !== undefined).map((row, id) => ({ id, ...row }))

/** The changed rows and one on either side of each; all of them when nothing has changed. */
export function proseContextRows(rows: readonly ProseRow[]): Set<number> {
  const shown = rows.filter(({ id, changed }) => changed || rows[id - 1]?.changed || rows[id + 1]?.changed)
  return new Set((shown.length > 0 ? shown : rows).map(({ id }) => id))
}

/** Of a changed paragraph the sentences that have changed, and one on either side; itself when that is all of it. */
export function excerptOf(segments: readonly ProseSegment[]): readonly ProseSegment[] {
  const last = segments.length - 1
  const shorter = segments.map((segment, index) => {
    const { value, added, removed } = segment
    if (added || removed || last === 0) return segment
    const sentences = splitSentences(value)
    // What follows a change completes its sentence, what goes before another one begins that.
    const kept = (index > 0 ? 1 : 0) + (index < last ? 1 : 0)
    if (sentences.length <= kept) return segment
    // The dots never stand alone in a line.
    const head = index > 0 ? `${value.slice(0, sentences[0]!.end)}\u00a0` : ''
    const tail = index < last ? ` ${value.slice(sentences.at(-1)!.start)}` : ''
    return { value: `${head}…${tail}` }
  })
  return shorter.every((segment, index) => segment === segments[index]) ? segments : shorter
}

/** The paragraphs of a text, and those among them that have a blank line above. */
function paragraphsOf(text: string): { texts: string[]; blanks: Set<number> } {
  const texts: string[] = []
  const blanks = new Set<number>()
  for (const line of text.split(/\r\n?|\n/)) {
    if (line.trim() !== '') texts.push(line)
    else if (texts.length > 0) blanks.add(texts.length)
  }
  return { texts, blanks }
}

/** So little of a text stays when it was written anew: both woven into each other can't be read. */
const LEAST_KEPT = 0.25
const SHORTEST_REWRITTEN = 400

/** Whether the new text is better read by itself than as a change of the old one. */
export function isWrittenAnew(rows: readonly ProseRow[]): boolean {
  const lengths = { kept: 0, added: 0, removed: 0 }
  for (const { value, added, removed } of rows.flatMap(({ segments }) => segments))
    lengths[added ? 'added' : removed ? 'removed' : 'kept'] += value.length
  const { kept, added, removed } = lengths
  return (
    Math.min(added, removed) >= SHORTEST_REWRITTEN && kept < LEAST_KEPT * (kept + Math.min(added, removed))
  )
}

function compareParagraphs(before: string, after: string): ProseSegment[] {
  const isComparable = before !== '' && after !== '' && before.length + after.length <= MAX_PAIR_LENGTH
  const changes = isComparable ? compareText(before, after) : undefined
  return segmentsOf(changes ? withoutSplinters(changes) : [{ removed: before, added: after, kept: '' }])
}

/** What was replaced by what, and what follows it unchanged. */
interface Replacement {
  removed: string
  added: string
  kept: string
}

/** A few letters that stayed by chance between two longer changes make both harder to read: they change as well. */
function withoutSplinters(changes: readonly ChangeObject<string>[]): Replacement[] {
  const replacements: Replacement[] = [{ removed: '', added: '', kept: '' }]
  for (const { value, added, removed } of changes) {
    let last = replacements.at(-1)!
    if (!added && !removed) {
      last.kept += value
      continue
    }
    if (last.kept !== '') replacements.push((last = { removed: '', added: '', kept: '' }))
    last[added ? 'added' : 'removed'] += value
  }
  const joined: Replacement[] = []
  for (const replacement of replacements) {
    let next = replacement
    for (let last = joined.at(-1); last && isSplinter(last, next); last = joined.at(-1)) {
      joined.pop()
      next = {
        removed: last.removed + last.kept + next.removed,
        added: last.added + last.kept + next.added,
        kept: next.kept,
      }
    }
    joined.push(next)
  }
  return joined
}

const lengthOf = ({ removed, added }: Replacement) => Math.max(removed.length, added.length)
const isSplinter = (before: Replacement, after: Replacement) =>
  before.kept.length <= Math.min(lengthOf(before), lengthOf(after))

const segmentsOf = (replacements: readonly Replacement[]): ProseSegment[] =>
  replacements.flatMap(({ removed, added, kept }) => [
    ...(removed === '' ? [] : [{ value: removed, removed: true as const }]),
    ...(added === '' ? [] : [{ value: added, added: true as const }]),
    ...(kept === '' ? [] : [{ value: kept }]),
  ])

/** Scripts that set no blanks between words, but whose words can be told apart; and Korean. */
const NEEDS_SEGMENTER = /[\p{Script=Hangul}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u
const IS_CHARACTERS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

/** By characters in Chinese and Japanese, by words elsewhere. */
function compareText(before: string, after: string): ChangeObject<string>[] | undefined {
  const limit = { maxEditLength: MAX_TEXT_EDITS }
  if (NEEDS_SEGMENTER.test(after)) {
    const intlSegmenter = new Intl.Segmenter(undefined, { granularity: 'word' })
    return diffWords(before, after, { ...limit, intlSegmenter })
  }
  return IS_CHARACTERS.test(after) ? diffChars(before, after, limit) : diffWords(before, after, limit)
}
