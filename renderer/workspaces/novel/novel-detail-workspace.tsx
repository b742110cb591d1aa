import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import {
  lateView,
  loadContentsAhead,
  quillVane,
  SceneTransition,
  useAppStore,
  usePaneWidthsStore,
  useProjectNavigation,
  TrashedNovelNotice,
  useTranslation,
} from '../../shell/index.ts'
import { DESTINATIONS } from './destinations.ts'
import { catchKeysForNovel, dropKeysForNovel } from './early-keys.ts'
import { NovelDeletion } from './novel-deletion.tsx'
import { NovelSkeleton } from './novel-skeleton.tsx'
import { ProjectLoadError } from './project-load-error.tsx'
import { resumeNovel } from './resume-novel.ts'
import { ProjectWorkspaceTopbar } from './topbar/project-workspace-topbar.tsx'
import { useProjectPaletteCommands } from './use-project-palette-commands.ts'
import { useProjectWorkspaceLoad } from './use-project-workspace-load.ts'

const ExportNovelDialog = lateView(
  async () => (await import('./export/export-novel-dialog.tsx')).ExportNovelDialog,
)

/** One novel: its name, the ways through it, and the place in it where the author is. */
export function NovelDetailWorkspace({ projectId }: { projectId: string }) {
  const { t } = useTranslation()
  const { goToLibrary } = useProjectNavigation()
  useLayoutEffect(() => {
    const { activeProjectScope, enterProjectWorkspace } = useAppStore.getState()
    // A link or a new window leads here without saying so.
    if (activeProjectScope !== projectId) enterProjectWorkspace(projectId)
  }, [projectId])
  // While the novel is read. Which place that will be is only known afterwards, but it seldom is another.
  useEffect(() => void DESTINATIONS[0].view.preload(), [])
  const { load, retry } = useProjectWorkspaceLoad(projectId, (openState) => {
    resumeNovel(projectId, openState)
    // Only the order of the recent novels depends on it.
    quillVane.markProjectOpened(projectId).catch(() => {})
  })
  // After the novel itself, which everything waits for, and while the code of the writing room is on its way.
  useEffect(() => loadContentsAhead(projectId), [projectId])
  // Whoever asks for it too early gets it as soon as the novel is there.
  const [isExporting, setExporting] = useState(false)
  useProjectPaletteCommands(projectId, () => setExporting(true))
  const openingLabel = t('novel.workspace.loading')
  useLayoutEffect(() => {
    const { activeWorkspaceDestination } = useAppStore.getState()
    if (load.status === 'loading') catchKeysForNovel(openingLabel)
    else if (load.status === 'error' || activeWorkspaceDestination !== 'writing') dropKeysForNovel()
  }, [load.status, openingLabel])
  useLayoutEffect(() => dropKeysForNovel, [])

  const isLeaving = useRef(false)
  useEffect(
    () => () => {
      // Any earlier, and the novel would open and remember another chapter on the way out.
      if (isLeaving.current) useAppStore.getState().setSelectedChapterId(null)
    },
    [],
  )
  const leave = () => {
    isLeaving.current = true
    goToLibrary()
  }
  if (load.status === 'loading') {
    return <NovelSkeleton label={openingLabel} />
  }
  if (load.status === 'error') {
    return (
      <ProjectLoadError
        messageKey={load.messageKey}
        onRetry={load.isGone ? undefined : retry}
        onBackToLibrary={leave}
      />
    )
  }
  return (
    <>
      <OpenNovel project={load.project} onExport={() => setExporting(true)} onLeave={leave} />
      {isExporting && <ExportNovelDialog project={load.project} onClose={() => setExporting(false)} />}
    </>
  )
}

interface OpenNovelProps {
  project: ProjectRecord
  onExport: () => void
  onLeave: () => void
}

function OpenNovel({ project, onExport, onLeave }: OpenNovelProps) {
  const { selectProjectDestination } = useProjectNavigation()
  const chosen = useAppStore(({ activeWorkspaceDestination }) => activeWorkspaceDestination)
  const destination = DESTINATIONS.find(({ id }) => id === chosen) ?? DESTINATIONS[0]
  const { t } = useTranslation()
  const [isDeleting, setDeleting] = useState(false)
  const { enterRoom } = usePaneWidthsStore.getState()
  // All places in a novel are one room: from tab to tab nothing may move under the pointer.
  useLayoutEffect(() => {
    enterRoom('novel')
    return () => enterRoom('page')
  }, [enterRoom])
  // What is shown may stand in for a destination that this novel remembers and the program does not have.
  useLayoutEffect(() => {
    if (destination.id !== chosen) useAppStore.setState({ activeWorkspaceDestination: destination.id })
  }, [destination, chosen])
  const { view: View } = destination
  return (
    // Whoever immerses themselves in a chapter sees nothing of the novel around it.
    <div className="flex h-full flex-col bg-(--color-background-body) [&:has([data-immersive])]:pt-6 [&:has([data-immersive])>header]:hidden">
      <ProjectWorkspaceTopbar
        project={project}
        destination={destination}
        onBack={onLeave}
        onSelectDestination={(id) => selectProjectDestination({ projectId: project.id, destination: id })}
        onExport={onExport}
        onDelete={() => setDeleting(true)}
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
      {isDeleting && (
        <NovelDeletion project={project} onCancel={() => setDeleting(false)} onDeleted={onLeave} />
      )}
    </div>
  )
}
