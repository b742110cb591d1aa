import { useEffect } from 'react'
import { quillVane, useProjectNavigation } from '../../shell/index.ts'
import { type MountedSession, useAiAssistantStore } from '../assistant-store.ts'
import { isWritingElsewhere } from '../composer/index.ts'
import { useAgentRunSelector } from '../runs/index.ts'

/**
 * Takes the author to the novel that the conversation before their eyes has just made, and the conversation along. Nobody is
 * taken there later: only the event itself says so, not the stored record.
 */
export function useOpeningMadeNovel(mounted: MountedSession | null): void {
  const { openProject } = useProjectNavigation()
  const runId = useAgentRunSelector(mounted?.sessionId ?? null, (run) => run.ownRunId)
  useEffect(() => {
    if (!mounted || runId === null) return undefined
    return quillVane.onAiAssistantRunStream(runId, {
      onJournal({ payload: { handoffProjectId: projectId } }) {
        if (typeof projectId !== 'string') return
        const { openAssistant, setMounted } = useAiAssistantStore.getState()
        setMounted({ ...mounted, madeProjectId: projectId })
        // Whoever writes stays with it: the answer links to the novel.
        if (isWritingElsewhere()) return
        openAssistant()
        openProject({ projectId })
      },
    })
  }, [mounted, runId, openProject])
}
