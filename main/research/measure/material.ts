import { chapterNumbers } from '../../../shared/research/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { readTaskPassage, readTaskSource } from '../books/index.ts'

/** A stretch of a chapter that the assistant has verifiably read. */
export interface ReadSpan {
  chapterId: string
  start: number
  end: number
}

/** What was read of one chapter, or page. Figures say "unit" for its place in the list of all that were read. */
export interface ReadUnit {
  /** In the book's table of contents, from 0. */
  ordinal: number
  title: string
  /** By which its readers know it. */
  number?: number | null
  unit: 'chapter' | 'page'
  complete: boolean
  /** In their order, and none touches the next. */
  passages: string[]
}

/** Everything that was read, as it stands in memory now. Refuses when some of it is there no more: figures would shrink unseen. */
export function readReportSourceMaterial(
  connection: Connection,
  taskId: string,
  spans: readonly ReadSpan[],
): ReadUnit[] {
  const source = readTaskSource(connection, taskId)
  if (!source) throw new Error('The research catalog is unavailable.')
  const byChapter = new Map<string, ReadSpan[]>()
  for (const span of spans) byChapter.set(span.chapterId, [...(byChapter.get(span.chapterId) ?? []), span])
  const numberOf = chapterNumbers(source.chapters)
  return source.chapters.flatMap(({ id, ordinal, title, charCount, readingUnit, sourceTruncated }) => {
    const ranges = joinSpans(byChapter.get(id) ?? [])
    if (ranges.length === 0) return []
    const passages = ranges.map(({ start, end }) => {
      const passage = readTaskPassage(connection, taskId, id, start, end - start)
      if (passage?.start !== start || passage.end !== end)
        throw new Error('Read the source again before publishing its measurements.')
      return passage.text
    })
    const [only] = ranges
    const complete = ranges.length === 1 && only!.start === 0 && only!.end === charCount && !sourceTruncated
    return {
      ordinal,
      title,
      number: numberOf(ordinal),
      unit: readingUnit ?? 'chapter',
      complete,
      passages,
    }
  })
}

function joinSpans(spans: readonly ReadSpan[]): { start: number; end: number }[] {
  const ranges: { start: number; end: number }[] = []
  for (const { start, end } of spans.toSorted(
    (one, other) => one.start - other.start || one.end - other.end,
  )) {
    const last = ranges.at(-1)
    if (last && start <= last.end) last.end = Math.max(last.end, end)
    else ranges.push({ start, end })
  }
  return ranges
}
