/*
 * Draws the writing room of a novel: the tree of chapters, and the sheet of the shown one or an
 * empty sheet. `useWrittenChapters` supplies the chapters and `useShownChapter` says which is
 * shown; the tree, the commands and the dialogs work with these two. One tree serves both the
 * frame and the navigator that opens on a small screen. Immersion and focus are also passed on to
 * two stores outside the room, which are reset when it is left.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { WritingFrame, WritingNavigator } from '../../../editor/index.ts'
import { Button, useLayerDismissal } from '../../../kit/index.ts'
import { usePetStore } from '../../../pet/index.ts'
import {
  ErrorState,
  StatusMessage,
  useCommandHandler,
  useMainContentWidth,
  usePaneWidthsStore,
  useTranslation,
} from '../../../shell/index.ts'
import { dropKeysForNovel } from '../early-keys.ts'
import { ChapterPaper } from './chapter-paper.tsx'
import { DeletedChapterNotice } from './deleted-chapter-notice.tsx'
import { KeptTextNotice } from './kept-text-notice.tsx'
import { useOpenReport } from './report/use-open-report.ts'
import type { TreeRowActions } from './tree/chapter-list.tsx'
import { WritingChapterTree } from './tree/writing-chapter-tree.tsx'
import { useChapterActions } from './use-chapter-actions.tsx'
import { useEditorViewOptions } from './use-editor-view-options.ts'
import { useOutlineDialogs } from './use-outline-dialogs.tsx'
import { useShownChapter } from './use-shown-chapter.ts'
import { useWrittenChapters, type WrittenChapters } from './use-written-chapters.ts'

/** The narrowest rail beside the narrowest column of prose. */
const TWO_COLUMNS_PX = 760
/**
 * What an open report needs on top: the screen counts as small below 760 px without it, and below
 * 1080 px with it.
 */
const REPORT_PX = 320

/** The room in which an author spends the day: the chapters, and the one that is being written. */
export function ChapterEditorWorkspace({ project }: { project: ProjectRecord }) {
  const { id: projectId, language } = project
  const novel = useWrittenChapters(projectId)
  const shown = useShownChapter(projectId, novel)
  const [view, setView] = useEditorViewOptions()
  const report = useOpenReport(projectId, shown.id)
  // The chapters give way before the report lies on the very lines that it speaks of.
  const neededPx = TWO_COLUMNS_PX + (report.isOpen ? REPORT_PX : 0)
  const isSmallScreen = useMainContentWidth((width) => width < neededPx)
  const [isNavigatorOpen, setNavigatorOpen] = useState(false)
  // Or it would come back by itself when the window is narrow again.
  if (isNavigatorOpen && !isSmallScreen) setNavigatorOpen(false)
  const openChapter = (chapterId: string) => {
    // Under an open list no chapter takes the caret.
    flushSync(() => setNavigatorOpen(false))
    // In the test below, `shown.id` is still the value of this drawing, so it asks whether the
    // chapter was already shown before the choice.
    shown.select(chapterId)
    // One that opens takes it by itself.
    if (chapterId === shown.id) focusProse()
  }
  const outline = useOutlineDialogs(projectId, novel, shown.id, openChapter)
  const { dialog: deletionDialog, handleDeleteChapter } = useChapterActions(novel, shown, focusProse)
  const { arrangement, chapters } = novel

  // With chapters a, b and c and b shown, a step of 1 selects c. Beyond either end the array gives
  // undefined, and nothing happens. A shown chapter that isn't in the list has the index -1;
  // without the check, a step forward from there would land on the first chapter.
  const step = (distance: 1 | -1) => {
    const index = chapters.findIndex(({ id }) => id === shown.id)
    const next = index < 0 ? undefined : chapters[index + distance]
    if (next) shown.select(next.id)
  }
  useCommandHandler('writing.prevChapter', () => step(-1))
  useCommandHandler('writing.nextChapter', () => step(1))
  useCommandHandler('writing.toggleImmersive', () => setView({ isImmersive: !view.isImmersive }))
  useLayerDismissal({ isActive: view.isImmersive, onDismiss: () => setView({ isImmersive: false }) })
  const { setPageAlone } = usePaneWidthsStore.getState()
  // A layout effect tells the store before the browser paints, so what depends on it can change in
  // the same frame. The cleanup resets it when the room is left during immersion.
  useLayoutEffect(() => {
    setPageAlone(view.isImmersive)
    return () => setPageAlone(false)
  }, [setPageAlone, view.isImmersive])
  const { setWritingFocus } = usePetStore.getState()
  // Both modes make one boolean, so switching on the second while the first is on doesn't run the
  // effect again.
  const isFocused = view.isImmersive || view.isFocusParagraph
  useEffect(() => {
    setWritingFocus(isFocused)
    return () => setWritingFocus(false)
  }, [setWritingFocus, isFocused])
  useCommandHandler('writing.toggleFocusParagraph', () =>
    setView({ isFocusParagraph: !view.isFocusParagraph }),
  )

  const rowActions = useLasting({
    onSelectChapter: openChapter,
    onEditChapter: outline.openChapter,
    onDeleteChapter: handleDeleteChapter,
    onEditVolume: outline.openVolume,
  })
  // Collapsing means closing the navigator on a small screen, and folding the rail elsewhere. The
  // create callbacks call the outline's functions with no argument, because an id would mean
  // editing what exists; handed over directly, they could take an argument of the caller for an
  // id.
  const tree = (
    <WritingChapterTree
      projectId={projectId}
      language={language}
      arrangement={arrangement}
      selectedChapterId={shown.id}
      isEmpty={novel.isLoaded && chapters.length === 0}
      actions={rowActions}
      newVolumeId={outline.newVolumeId}
      onCreateChapter={() => outline.openChapter()}
      onCreateVolume={() => outline.openVolume()}
      onCollapse={() => (isSmallScreen ? setNavigatorOpen(false) : setView({ isRailCollapsed: true }))}
    />
  )
  return (
    <>
      <WritingFrame
        isSmallScreen={isSmallScreen}
        isImmersive={view.isImmersive}
        isCollapsed={view.isRailCollapsed}
        navigator={tree}
      >
        {shown.id === undefined ? (
          <NoChapter novel={novel} onCreateChapter={() => outline.openChapter()} />
        ) : (
          <ChapterPaper
            project={project}
            chapterId={shown.id}
            chapter={shown.chapter}
            volumeTitle={
              arrangement.volumes.find(({ chapters: own }) => own.some(({ id }) => id === shown.id))?.volume
                .title
            }
            notice={
              // A chapter that goes from here is told of in the same way, a moment before the next one is shown.
              shown.isDeleted && !deletionDialog ? (
                <DeletedChapterNotice
                  projectId={projectId}
                  key={shown.id}
                  chapterId={shown.id}
                  onRestored={async (chapterId) => {
                    // The list has to know the restored chapter before it is selected.
                    await novel.refresh()
                    // One that has come back by itself is still the same, but its editor has closed.
                    if (chapterId === shown.id) flushSync(() => shown.select(null))
                    // Without the commit of null in between, React would batch both calls and see
                    // the same id as before, so nothing would be mounted anew.
                    shown.select(chapterId)
                  }}
                />
              ) : (
                <>
                  <LoadFailure novel={novel} />
                  {outline.error && <StatusMessage tone="error">{outline.error}</StatusMessage>}
                  <KeptTextNotice />
                </>
              )
            }
            report={report}
            view={view}
            onViewChange={setView}
            onShowChapters={
              isSmallScreen
                ? () => setNavigatorOpen(true)
                : view.isRailCollapsed && !view.isImmersive
                  ? () => setView({ isRailCollapsed: false })
                  : undefined
            }
            onEditChapter={shown.isDeleted ? undefined : outline.openChapter}
          />
        )}
      </WritingFrame>
      {isNavigatorOpen && <WritingNavigator onClose={() => setNavigatorOpen(false)}>{tree}</WritingNavigator>}
      {outline.dialog}
      {deletionDialog}
    </>
  )
}

/**
 * Finds the prose by its attribute, as the editor lies deeper in the tree and no ref to it reaches
 * this component. If there is no prose on the page, nothing happens.
 */
const focusProse = (options?: FocusOptions) =>
  document.querySelector<HTMLElement>('[data-chapter-prose]')?.focus(options)

interface NoChapterProps {
  novel: WrittenChapters
  onCreateChapter: () => void
}

/** The empty sheet of a novel without chapters. */
function NoChapter({ novel, onCreateChapter }: NoChapterProps) {
  const { t } = useTranslation()
  // An empty list counts only once it was read, or the invitation to begin a chapter would flash
  // up during loading.
  const isEmpty = novel.isLoaded && novel.chapters.length === 0
  const hasFailed = !novel.isLoaded && novel.error !== undefined
  // Runs only when it is settled that no chapter can be shown, by an empty list or a failed read.
  // While the read goes on, nothing is dropped.
  useEffect(() => {
    if (isEmpty || hasFailed) dropKeysForNovel()
  }, [isEmpty, hasFailed])
  return (
    <section className="grid h-full place-items-center bg-(--color-background-surface)">
      <LoadFailure novel={novel} />
      {isEmpty && (
        <div className="flex flex-col items-center gap-4">
          <p className="text-(--color-text-secondary)">{t('editor.empty.title')}</p>
          <Button variant="primary" label={t('editor.empty.create')} onClick={onCreateChapter} />
        </div>
      )}
    </section>
  )
}

/** Only while nothing could be read yet: a later failure takes away nothing that is on the screen. */
function LoadFailure({ novel: { isLoaded, error, refresh } }: { novel: WrittenChapters }) {
  const { t } = useTranslation()
  if (isLoaded || error === undefined) return null
  return <ErrorState retry={refresh}>{t('editor.loadFailed')}</ErrorState>
}

/** The same functions for as long as the page is there; each does what the latest one would. */
function useLasting(actions: TreeRowActions): TreeRowActions {
  const latest = useRef(actions)
  // Runs after each drawing is committed, so the ref holds the functions of what is on the screen.
  // Written while drawing, it could hold those of a drawing that React throws away.
  useLayoutEffect(() => {
    latest.current = actions
  })
  // The initialiser runs once and no setter is taken, so the object stays the same. Each function
  // looks into the ref when it is called, not when it is made.
  const [lasting] = useState((): TreeRowActions => ({
    onSelectChapter: (id) => latest.current.onSelectChapter(id),
    onEditChapter: (id) => latest.current.onEditChapter(id),
    onDeleteChapter: (id) => latest.current.onDeleteChapter(id),
    onEditVolume: (id) => latest.current.onEditVolume(id),
  }))
  return lasting
}
