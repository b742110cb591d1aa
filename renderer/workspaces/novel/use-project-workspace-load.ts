/*
 * Reads a novel together with its open state and gives out one state: loading, error or ready. One
 * effect does the reading, for a new project and at each retry. Once the novel is ready, a second
 * effect listens for changed data and takes over a fresh record if its settings differ.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { ProjectOpenState, ProjectRecord } from '../../../shared/novel/index.ts'
import { actionErrorKey, type MessageKey, quillVane } from '../../shell/index.ts'

type ProjectWorkspaceLoad =
  | { status: 'loading' }
  | { status: 'error'; messageKey: MessageKey; isGone?: boolean }
  | { status: 'ready'; project: ProjectRecord }

/** Reads the novel and where its author left it. `onLoaded` runs before the novel is drawn. */
export function useProjectWorkspaceLoad(
  projectId: string,
  onLoaded: (openState: ProjectOpenState | null) => void,
): { load: ProjectWorkspaceLoad; retry: () => void } {
  const [load, setLoad] = useState<ProjectWorkspaceLoad>({ status: 'loading' })
  const [attempt, setAttempt] = useState(0)
  // The ref keeps a new `onLoaded` from starting the read again. Its effect stands before the
  // reading one, so the ref is up to date when that runs.
  const latest = useRef(onLoaded)
  useEffect(() => {
    latest.current = onLoaded
  })
  useEffect(() => {
    let isCurrent = true
    const read = async () => {
      try {
        const [project, openState] = await Promise.all([
          quillVane.getProject({ id: projectId }),
          quillVane.getProjectOpenState(projectId),
        ])
        // An answer for an earlier project or attempt is dropped, or a slow read could overwrite a
        // newer one.
        if (!isCurrent) return
        // If this throws, the catch below makes it an error state too.
        if (project) latest.current(openState)
        setLoad(
          project
            ? { status: 'ready', project }
            : { status: 'error', messageKey: 'common.error.notFound', isGone: true },
        )
      } catch (error) {
        const messageKey = actionErrorKey(error, 'novel.workspace.loadFailed')
        if (isCurrent) setLoad({ status: 'error', messageKey })
      }
    }
    void read()
    return () => {
      isCurrent = false
    }
  }, [projectId, attempt])
  const isReady = load.status === 'ready'
  useEffect(() => {
    if (!isReady) return undefined
    return quillVane.onDataChanged(({ projectId: changed, kinds }) => {
      // A null project concerns every novel, so it passes.
      if ((changed !== null && changed !== projectId) || !kinds.includes('novels')) return
      // One that is gone, or can't be read now, is told of elsewhere.
      quillVane.getProject({ id: projectId }).then(
        (project) => project && setLoad((known) => withSettings(known, project)),
        () => {},
      )
    })
  }, [projectId, isReady])
  const retry = useCallback(() => {
    setLoad({ status: 'loading' })
    setAttempt((count) => count + 1)
  }, [])
  return { load, retry }
}

/** How much is written changes all the time, and nothing here is drawn anew for that. */
function withSettings(known: ProjectWorkspaceLoad, project: ProjectRecord): ProjectWorkspaceLoad {
  const settingsOf = ({
    stats: _stats,
    updatedAt: _updatedAt,
    lastOpenedAt: _openedAt,
    ...settings
  }: ProjectRecord) => JSON.stringify(settings)
  // The ids are compared because an answer may come after another novel was loaded. Giving back
  // `known` itself lets React skip the drawing, as when only `updatedAt` has changed.
  const isNew =
    known.status === 'ready' &&
    known.project.id === project.id &&
    settingsOf(known.project) !== settingsOf(project)
  return isNew ? { status: 'ready', project } : known
}
