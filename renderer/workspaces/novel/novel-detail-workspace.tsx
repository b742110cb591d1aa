import { memo, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import {
  lateView,
  loadContentsAhead,
  quillVane,
  SceneTransition,
  TrashedNovelNotice,
  useAppStore,
  usePaneWidthsStore,
  useProjectNavigation,
  useTranslation,
} from '../../shell/index.ts'
import { DESTINATIONS } from './destinations.ts'
import { catchKeysForNovel, dropKeysForNovel } from './early-keys.ts'
import { NovelActionsContext } from './novel-actions.ts'
import { NovelDeletion } from './novel-deletion.tsx'
import { NovelSkeleton } from './novel-skeleton.tsx'
import { ProjectLoadError } from './project-load-error.tsx'
import { ProjectWorkspaceTopbar } from './topbar/project-workspace-topbar.tsx'
import { useOpenNovel } from './use-open-novel.ts'
import { useProjectPaletteCommands } from './use-project-palette-commands.ts'

const ExportNovelDialog = lateView(
  async () => (await import('./export/export-novel-dialog.tsx')).ExportNovelDialog,
)

const EditNovelDialog = lateView(async () => (await import('../new-novel/index.ts')).EditNovelDialog)

/** One novel: its name, the ways through it, and the place in it where the author is. */
export function NovelDetailWorkspace({ projectId }: { projectId: string }) {
  const { t } = useTranslation()
  const { goToLibrary } = useProjectNavigation()
  const { enterRoom } = usePaneWidthsStore.getState()
  // All places in a novel are one room, also while it opens: nothing may move under the pointer.
  useLayoutEffect(() => {
    enterRoom('novel')
    return () => enterRoom('page')
  }, [enterRoom])
  useLayoutEffect(() => {
    const { activeProjectScope, enterProjectWorkspace } = useAppStore.getState()
    // A link or a new window leads here without saying so.
    if (activeProjectScope !== projectId) enterProjectWorkspace(projectId)
  }, [projectId])
  // While the novel is read. Which place that will be is only known afterwards, but it seldom is another.
  useEffect(() => void DESTINATIONS.find(({ id }) => id === 'writing')?.view.preload(), [])
  const { novel, retry } = useOpenNovel(projectId)
  // After the novel itself, which everything waits for, and while the code of the writing room is on its way.
  useEffect(() => loadContentsAhead(projectId), [projectId])
  // Whoever asks for it too early gets it as soon as the novel is there.
  const [isExporting, setExporting] = useState(false)
  const beginExport = useCallback(() => setExporting(true), [])
  useProjectPaletteCommands(projectId, beginExport)
  const openingLabel = t('novel.workspace.loading')
  useLayoutEffect(() => {
    const { activeWorkspaceDestination } = useAppStore.getState()
    if (novel.status === 'loading') catchKeysForNovel(openingLabel)
    else if (novel.status === 'error' || activeWorkspaceDestination !== 'writing') dropKeysForNovel()
  }, [novel.status, openingLabel])
  useLayoutEffect(() => dropKeysForNovel, [])

  const isLeaving = useRef(false)
  useEffect(
    () => () => {
      // Any earlier, and the novel would open and remember another chapter on the way out.
      if (isLeaving.current) useAppStore.getState().setSelectedChapterId(null)
    },
    [],
  )
  const leave = useCallback(() => {
    isLeaving.current = true
    goToLibrary()
  }, [goToLibrary])
  if (novel.status === 'loading') {
    return <NovelSkeleton label={openingLabel} />
  }
  if (novel.status === 'error') {
    return (
      <ProjectLoadError
        messageKey={novel.messageKey}
        onRetry={novel.isGone ? undefined : retry}
        onBackToLibrary={leave}
      />
    )
  }
  return (
    <>
      <OpenNovel project={novel.project} onExport={beginExport} onLeave={leave} />
      {isExporting && <ExportNovelDialog project={novel.project} onClose={() => setExporting(false)} />}
    </>
  )
}

interface OpenNovelProps {
  project: ProjectRecord
  onExport: () => void
  onLeave: () => void
}

/** The record is read again with every word that is written; what is drawn here seldom changes by that. */
const OpenNovel = memo(function OpenNovel({ project, onExport, onLeave }: OpenNovelProps) {
  const { selectProjectDestination } = useProjectNavigation()
  const chosen = useAppStore(({ activeWorkspaceDestination }) => activeWorkspaceDestination)
  const destination = DESTINATIONS.find(({ id }) => id === chosen) ?? DESTINATIONS[0]
  const { t } = useTranslation()
  const [isDeleting, setDeleting] = useState(false)
  const [isEditing, setEditing] = useState(false)
  const actions = useMemo(
    () => ({ edit: () => setEditing(true), export: onExport, delete: () => setDeleting(true) }),
    [onExport],
  )
  // What is shown may stand in for a destination that this novel remembers and the program does not have.
  useLayoutEffect(() => {
    if (destination.id !== chosen) useAppStore.setState({ activeWorkspaceDestination: destination.id })
  }, [destination, chosen])
  // Whoever is in the novel already has their wish: left there, it would decide where the novel opens next time.
  const wish = useAppStore(({ pendingProjectEntryIntent }) => pendingProjectEntryIntent)
  useEffect(() => {
    if (wish) useAppStore.getState().consumeProjectEntryIntent(project.id)
  }, [wish, project.id])
  // However the author got here: the novel opens there again.
  useEffect(() => {
    quillVane.updateProjectOpenState({ projectId: project.id, lastDestination: destination.id }).catch(() => {
      // Only where the novel opens next time depends on it.
    })
  }, [project.id, destination.id])
  const { view: View } = destination
  return (
    <NovelActionsContext value={actions}>
      {/* Whoever immerses themselves in a chapter sees nothing of the novel around it, but for the row of the banners. */}
      <div className="flex h-full flex-col bg-(--color-background-body) [&:has([data-immersive])]:pt-(--navigation-header-height) [&:has([data-immersive])>header]:hidden">
        <ProjectWorkspaceTopbar
          project={project}
          destination={destination}
          onBack={onLeave}
          onSelectDestination={(id) => selectProjectDestination({ projectId: project.id, destination: id })}
        />
        {!isDeleting && (
          <TrashedNovelNotice
            projectId={project.id}
            className="border-b border-(--color-border) bg-(--color-background-surface) px-4 py-2"
          >
            {t('novel.workspace.inTrash')}
          </TrashedNovelNotice>
        )}
        <SceneTransition transitionKey={destination.id}>
          <View project={project} />
        </SceneTransition>
        {isEditing && <EditNovelDialog project={project} onClose={() => setEditing(false)} />}
        {isDeleting && (
          <NovelDeletion project={project} onCancel={() => setDeleting(false)} onDeleted={onLeave} />
        )}
      </div>
    </NovelActionsContext>
  )
})
