import { useCallback, useEffect, useState } from 'react'
import { useAppStore } from '../../../../shell/index.ts'

/**
 * Whether the chapter's report is open. Another chapter hides it, and it is there again with its own. Whoever asks for a
 * report from outside asks for its chapter first, so that the wish waits until that one is shown.
 */
export function useOpenReport(projectId: string, chapterId: string) {
  const [openId, setOpenId] = useState<string>()
  const request = useAppStore(({ chapterReportRequest }) => chapterReportRequest)
  const isMeant = request?.projectId === projectId && request.chapterId === chapterId
  if (isMeant && openId !== chapterId) setOpenId(chapterId)
  // The author has gone to another chapter of the novel instead.
  const isOver = request?.projectId === projectId
  useEffect(() => {
    if (isOver) useAppStore.getState().clearChapterReportRequest()
  }, [isOver, request])
  return {
    isOpen: openId === chapterId,
    toggle: useCallback(() => setOpenId((id) => (id === chapterId ? undefined : chapterId)), [chapterId]),
    close: useCallback(() => setOpenId(undefined), []),
  }
}
