import { useNavigate } from '@tanstack/react-router'
import { useMemo } from 'react'
import type { WorkspaceDestination } from '../../../../shared/novel/index.ts'
import { useAppStore } from '../../stores/app-store.ts'

/** The route of a novel's workspace. As plain text, because that route belongs to a subject after this one. */
export const PROJECT_PATH: string = '/projects/$projectId'

export interface ProjectTarget {
  projectId: string
  destination?: WorkspaceDestination
  /** Null chooses no chapter; absent leaves the choice to the workspace. */
  chapterId?: string | null
}

/** The ways in which anything in the application opens a novel. None of them waits for the page to change. */
export function useProjectNavigation() {
  const navigate = useNavigate()
  const enterProjectWorkspace = useAppStore((store) => store.enterProjectWorkspace)
  return useMemo(() => {
    const goHome = () => void navigate({ to: '/' })
    return {
      openProject: ({ projectId, destination, chapterId }: ProjectTarget) => {
        enterProjectWorkspace(projectId, { destination, chapterId })
        void navigate({ to: PROJECT_PATH, params: { projectId } })
      },
      /** Changes what the open novel shows. */
      selectProjectDestination: ({ projectId, destination, chapterId }: ProjectTarget) =>
        enterProjectWorkspace(projectId, { destination, chapterId }),
      goHome,
      goToLibrary: goHome,
    }
  }, [navigate, enterProjectWorkspace])
}
