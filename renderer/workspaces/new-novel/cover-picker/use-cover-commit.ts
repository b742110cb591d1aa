import { useRef } from 'react'
import { quillVane, useAction, useAppStore } from '../../../shell/index.ts'

/** Gives the novel its picked picture, once: the picture is no longer there for a second time. */
export function useCoverCommit() {
  const committed = useRef<string>(undefined)
  return useAction(async (projectId: string, stagedToken: string) => {
    if (committed.current === stagedToken) return true
    const { overQuota } = await quillVane.commitProjectCover({ projectId, stagedToken })
    committed.current = stagedToken
    if (overQuota) useAppStore.getState().notifyStorageBlocked()
    return true
  }, 'media.coverFailed')
}
