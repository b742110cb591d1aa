import { useCallback, useEffect, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { actionErrorKey, type MessageKey, quillVane, useAppStore, useNovel } from '../../shell/index.ts'
import { DESTINATIONS } from './destinations.ts'
import { resumeNovel } from './resume-novel.ts'

type OpenNovel =
  | { status: 'loading' }
  | { status: 'error'; messageKey: MessageKey; isGone: boolean }
  | { status: 'ready'; project: ProjectRecord }

/** The novel, once the page knows where its author left it. Its record follows whatever is changed elsewhere. */
export function useOpenNovel(projectId: string): { novel: OpenNovel; retry: () => void } {
  const { value: stored, error, isLoading, refresh } = useNovel(projectId)
  const project = useLastSettings(stored)
  const [attempt, setAttempt] = useState(0)
  const [place, setPlace] = useState<{ isKnown: boolean; error?: unknown }>({ isKnown: false })
  const isThere = project !== undefined
  useEffect(() => {
    if (!isThere) return undefined
    let isCurrent = true
    quillVane.getProjectOpenState(projectId).then(
      async (openState) => {
        if (!isCurrent) return
        resumeNovel(projectId, openState)
        const { activeWorkspaceDestination } = useAppStore.getState()
        await DESTINATIONS.find(({ id }) => id === activeWorkspaceDestination)?.view.preload()
        if (!isCurrent) return
        setPlace({ isKnown: true })
        // Only the order of the recent novels depends on it.
        quillVane.markProjectOpened(projectId).catch(() => {})
      },
      (failure: unknown) => isCurrent && setPlace({ isKnown: false, error: failure }),
    )
    return () => {
      isCurrent = false
    }
  }, [projectId, isThere, attempt])
  const retry = useCallback(() => {
    setPlace({ isKnown: false })
    setAttempt((count) => count + 1)
    void refresh()
  }, [refresh])

  return { novel: stateOf(), retry }

  function stateOf(): OpenNovel {
    if (project && place.isKnown) return { status: 'ready', project }
    const failure = error ?? place.error
    if (failure !== undefined && !isLoading)
      return {
        status: 'error',
        messageKey: actionErrorKey(failure, 'novel.workspace.loadFailed'),
        isGone: false,
      }
    if (stored === null && !isLoading)
      return { status: 'error', messageKey: 'common.error.notFound', isGone: true }
    return { status: 'loading' }
  }
}

/**
 * The novel as it was when it was last there. How much is written changes all the time, and no room is drawn anew for
 * that: whoever shows it asks `useNovel`.
 */
function useLastSettings(stored: ProjectRecord | null | undefined): ProjectRecord | undefined {
  const [known, setKnown] = useState<ProjectRecord>()
  const isNew = stored && stored !== known && (!known || settingsOf(known) !== settingsOf(stored))
  if (!isNew) return known
  setKnown(stored)
  return stored
}

function settingsOf({
  stats: _stats,
  updatedAt: _updatedAt,
  lastOpenedAt: _openedAt,
  ...settings
}: ProjectRecord) {
  return JSON.stringify(settings)
}
