import type { ChapterSummary, OutlineNode } from '../../../shared/novel/index.ts'
import type { ChapterArrangement } from './arrange-chapters.ts'

export type TreeRow =
  | { kind: 'chapter'; id: string; chapter: ChapterSummary }
  | { kind: 'volume'; id: string; volume: OutlineNode; chapterCount: number; isOpen: boolean }
  /** An open volume without chapters. */
  | { kind: 'empty'; id: string }

/** The tree as one list from top to bottom, of which only the visible part is drawn. */
export function listRows(
  { loose, volumes }: ChapterArrangement,
  isOpen: (volumeId: string) => boolean,
  isSearch = false,
): TreeRow[] {
  const rows = loose.map(chapterRow)
  for (const { volume, chapters } of volumes) {
    const { id } = volume
    rows.push({ kind: 'volume', id, volume, chapterCount: chapters.length, isOpen: isOpen(id) })
    if (!isOpen(id)) continue
    if (chapters.length === 0 && !isSearch) rows.push({ kind: 'empty', id: `${id}:empty` })
    for (const chapter of chapters) rows.push(chapterRow(chapter))
  }
  return rows
}

const chapterRow = (chapter: ChapterSummary): TreeRow => ({ kind: 'chapter', id: chapter.id, chapter })
