import type { ProjectOpenState } from '../../../shared/novel/index.ts'
import { useAppStore } from '../../shell/index.ts'
import { recallPlace } from './chapter-places.ts'

/** Goes where the author wanted to, when they came with a wish, or else to where they had left the novel. */
export function resumeNovel(projectId: string, openState: ProjectOpenState | null): void {
  const { consumeProjectEntryIntent, restoreProjectWorkspace, setSelectedChapterId } = useAppStore.getState()
  if (openState?.lastCursorPosition) recallPlace(openState.lastCursorPosition)
  const intent = consumeProjectEntryIntent(projectId)
  if (!intent) {
    if (openState) restoreProjectWorkspace(projectId, openState)
    return
  }
  const lastOpen = intent.destination === 'writing' ? openState?.lastOpenChapterId : null
  const chapterId = intent.chapterId ?? lastOpen
  if (chapterId) setSelectedChapterId(chapterId)
}
