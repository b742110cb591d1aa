import { useCallback, useEffect, useState } from 'react'
import { useAppStore } from '../../../../shell/index.ts'

export interface OpenReport {
  isOpen: boolean
  /** It was open, and stands where its author left it as soon as they open it again. */
  isKept: boolean
  toggle: () => void
  close: () => void
}

/**
 * Whether the chapter's report is open. Another chapter hides it, and it is there again with its own. Whoever asks for a
 * report from outside asks for its chapter first, so that the wish waits until that one is shown.
 */
export function useOpenReport(projectId: string, chapterId: string | undefined): OpenReport {
  const [latest, setLatest] = useState<{ chapterId: string | undefined; isOpen: boolean }>()
  const isKept = latest !== undefined && latest.chapterId === chapterId
  const isOpen = isKept && latest.isOpen
  const request = useAppStore(({ chapterReportRequest }) => chapterReportRequest)
  const isMeant = request?.projectId === projectId && request.chapterId === chapterId
  if (isMeant && !isOpen) setLatest({ chapterId, isOpen: true })
  // The author has gone to another chapter of the novel instead.
  const isOver = request?.projectId === projectId
  useEffect(() => {
    if (isOver) useAppStore.getState().clearChapterReportRequest()
  }, [isOver, request])
  return {
    isOpen,
    isKept,
    toggle: useCallback(
      () =>
        setLatest((before) => ({
          chapterId,
          isOpen: !(before?.isOpen && before.chapterId === chapterId),
        })),
      [chapterId],
    ),
    close: useCallback(() => setLatest((before) => before && { ...before, isOpen: false }), []),
  }
}
