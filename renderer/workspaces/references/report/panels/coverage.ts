import type { ReadingScope } from '../../../../../shared/research/index.ts'
import type { MeasuredChapter } from '../figures/chapter-axis.ts'

export interface CoverageCell {
  ordinal: number
  title?: string
  state: 'read' | 'partial' | 'unread'
}

const MOST_CELLS = 120
/** Of a long book, these many behind the last one that was read. */
const AHEAD = 12

/** Which chapters were read, as far as they fit into a row. */
export function coverageCells(
  scope: Pick<ReadingScope, 'knownChapters' | 'catalogComplete' | 'readPages'>,
  chapters: readonly Pick<MeasuredChapter, 'ordinal' | 'title' | 'complete'>[],
): { cells: CoverageCell[]; hasMore: boolean } {
  const read = new Map(chapters.map((chapter) => [chapter.ordinal, chapter]))
  const lastRead = Math.max(-1, ...read.keys())
  const known = scope.readPages === undefined ? scope.knownChapters : 0
  const most = known > MOST_CELLS ? lastRead + AHEAD : MOST_CELLS
  const shown = Math.min(Math.max(known, lastRead + 1), most)
  return {
    cells: Array.from({ length: shown }, (_, ordinal) => {
      const chapter = read.get(ordinal)
      const state = chapter ? (chapter.complete ? 'read' : 'partial') : 'unread'
      return { ordinal, title: chapter?.title, state }
    }),
    hasMore: !scope.catalogComplete || known > shown,
  }
}
