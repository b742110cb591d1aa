/*
 * Flattens volumes and their chapters into rows whose index is the position on the screen: loose
 * chapters first, then each volume with its chapters if it is open.
 */
import type { ChapterHeading, VolumeHeading } from '../../../shared/novel/index.ts'
import type { ChapterArrangement } from './arrange-chapters.ts'

export type TreeRow<Chapter = ChapterHeading, Volume = VolumeHeading> =
  | { kind: 'chapter'; id: string; chapter: Chapter }
  | { kind: 'volume'; id: string; volume: Volume; chapterCount: number; isOpen: boolean }
  /** An open volume without chapters. */
  | { kind: 'empty'; id: string }

/** The tree as one list from top to bottom, of which only the visible part is drawn. */
export function listRows<Chapter extends { id: string }, Volume extends { id: string }>(
  { loose, volumes }: ChapterArrangement<Chapter, Volume>,
  isOpen: (volumeId: string) => boolean,
  isSearch = false,
): TreeRow<Chapter, Volume>[] {
  const chapterRow = (chapter: Chapter) => ({ kind: 'chapter', id: chapter.id, chapter }) as const
  const rows: TreeRow<Chapter, Volume>[] = loose.map(chapterRow)
  for (const { volume, chapters } of volumes) {
    const { id } = volume
    // The count is that of the chapters handed in, so during a search it is the number of matches,
    // even for a closed volume.
    rows.push({ kind: 'volume', id, volume, chapterCount: chapters.length, isOpen: isOpen(id) })
    if (!isOpen(id)) continue
    // An open, empty volume `v1` gives the rows `v1` and `v1:empty`, two distinct keys; in a
    // search just `v1`.
    if (chapters.length === 0 && !isSearch) rows.push({ kind: 'empty', id: `${id}:empty` })
    for (const chapter of chapters) rows.push(chapterRow(chapter))
  }
  return rows
}
