import { useRouter } from '@tanstack/react-router'
import { useProjectNavigation } from '../../shell/index.ts'
import type { ArtifactTabRef } from '../artifact-kinds.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { useExpandAssistant } from '../use-expand-assistant.ts'
import { ASSISTANT_PAGE } from '../use-shown-page.ts'
import { useDockStore } from './tabs/dock-store.ts'

/**
 * Shows something beside the conversation. The pane next to another page is too narrow for that: there a chapter of the
 * open novel is shown where it is written, and everything else on the assistant's own page.
 */
export function useOpenArtifact(): (ref: ArtifactTabRef) => void {
  const router = useRouter()
  const { openProject } = useProjectNavigation()
  const expand = useExpandAssistant()
  return (ref) => {
    const { pathname } = router.state.location
    if (ref.kind === 'chapter' && ref.projectId && pathname === `/projects/${ref.projectId}`)
      return openProject({ projectId: ref.projectId, destination: 'writing', chapterId: ref.id })
    const { activeSessionId } = useAiAssistantStore.getState()
    if (activeSessionId === null) return
    const { openArtifactTab, setDockCollapsed } = useDockStore.getState()
    openArtifactTab(activeSessionId, ref)
    setDockCollapsed(false)
    if (pathname !== ASSISTANT_PAGE) expand()
  }
}
