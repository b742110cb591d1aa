import type { NovelContents } from '../../../shared/novel/index.ts'
import { useIsPainted } from '../data/use-is-painted.ts'
import { loadAhead, type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'

/** More than a window shows. */
const FIRST_CHAPTERS = 50

const readOf = (projectId: string) =>
  [`contents:${projectId}`, () => quillVane.getNovelContents({ projectId })] as const

/** For whoever knows that all chapters of the novel are about to be shown. */
export const loadContentsAhead = (projectId: string): void =>
  loadAhead(...readOf(projectId), { shows: ['outline'], projectId })

/** All chapters of a novel by their titles. How long they are may be that of an earlier day. */
export const useChapterTitles = (projectId: string): Read<NovelContents> =>
  useRead(...readOf(projectId), { shows: ['outline'], projectId })

/** The same, for whoever also shows how long they are while somebody writes. */
export const useChapterLengths = (projectId: string): Read<NovelContents> =>
  useRead(...readOf(projectId), { shows: ['outline', 'prose'], projectId })

/**
 * The chapters of a novel as a list shows them. The first ones come by themselves, so that nobody who opens a long novel
 * waits for thousands; all follow when those stand on the screen.
 */
export function useNovelContents(
  projectId: string,
): Pick<Read<NovelContents>, 'value' | 'error' | 'refresh'> {
  const first = useRead(`first contents:${projectId}`, () =>
    quillVane.getNovelContents({ projectId, limit: FIRST_CHAPTERS }),
  )
  const all = useRead(...readOf(projectId), {
    shows: ['novels', 'outline', 'prose'],
    projectId,
    isEnabled: useIsPainted(first.value !== undefined || first.error !== undefined),
  })
  const { error, refresh } = all
  // If the others can't be read, the first must not pass for the whole novel.
  return { value: all.value ?? (error === undefined ? first.value : undefined), error, refresh }
}
