import { useCallback } from 'react'
import { useAppStore, useProjectNavigation } from '../../shell/index.ts'

/** Begins a chapter or a volume of the open novel, from whichever room the author is in. */
export function useWritingCreate(projectId: string): (kind: 'chapter' | 'volume') => void {
  const { selectProjectDestination } = useProjectNavigation()
  return useCallback(
    (kind) => {
      const { activeWorkspaceDestination, requestWritingCreate } = useAppStore.getState()
      requestWritingCreate({ projectId, kind })
      if (activeWorkspaceDestination === 'writing') return
      selectProjectDestination({ projectId, destination: 'writing' })
    },
    [projectId, selectProjectDestination],
  )
}
