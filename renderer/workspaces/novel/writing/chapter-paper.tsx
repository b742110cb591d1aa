/*
 * Draws the sheet of one chapter with everything around its prose: header, notice, footer, dialogs
 * and the report beside it. The prose needs only the chapter's id, while the header, the pet and
 * the report wait for its record. The live snapshot links the editor with the parts around it, and
 * the durability hook does the same for saving. The state of saving travels as a store, so each
 * part can subscribe to what it shows.
 */
import {
  Activity,
  type CSSProperties,
  type ReactNode,
  useCallback,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import {
  type OpenChapter,
  manuscriptCountsWords,
  type ProjectRecord,
  USUAL_CHAPTER_WORD_COUNT,
} from '../../../../shared/novel/index.ts'
import {
  createValueStore,
  trimPassage,
  useChapterDurability,
  useChapterLiveSnapshot,
  useFooterDrawer,
  type SaveState,
} from '../../../editor/index.ts'
import { useCommandHandler } from '../../../shell/index.ts'
import { ChapterProse } from './chapter-prose.tsx'
import { AssetFromPassage } from './dialogs/asset-from-passage.tsx'
import { type NotedPassage, notePassage } from './dialogs/note-passage.ts'
import { WritingEditorFooter } from './footer/writing-editor-footer.tsx'
import { EditorHeader } from './header/editor-header.tsx'
import { useChapterHistory } from './history/use-chapter-history.tsx'
import { type CountedChapter, PetFollowsWriting } from './pet/pet-follows-writing.tsx'
import { PlatformCopyDialog } from './platform-copy-dialog.tsx'
import { useChapterIssues } from './report/chapter-issues.ts'
import { ChapterReportPanel } from './report/chapter-report.tsx'
import type { OpenReport } from './report/use-open-report.ts'
import { SelectionActions } from './selection-actions.tsx'
import type { EditorViewOptions } from './use-editor-view-options.ts'

interface ChapterPaperProps {
  project: ProjectRecord
  chapterId: string
  /** Absent until the novel's chapters have been read; its text does not wait for that. */
  chapter: OpenChapter | undefined
  volumeTitle: string | undefined
  /** What the author has to know about the chapter, above its text. */
  notice: ReactNode
  /**
   * `isKept` decides whether the report is mounted, `isOpen` whether it is seen. Kept but closed,
   * it holds its state in a hidden `Activity`; the key by chapter begins it anew for another one.
   */
  report: OpenReport
  view: EditorViewOptions
  onViewChange: (change: Partial<EditorViewOptions>) => void
  /**
   * Absent where the chapters already stand beside the sheet, and during immersion on a wide
   * screen.
   */
  onShowChapters: (() => void) | undefined
  /**
   * Absent for a deleted chapter.
   */
  onEditChapter: ((chapterId: string) => void) | undefined
}

const FOOTER_PX = 56
/** What makes the footer come out by itself. */
const IN_DANGER: ReadonlySet<string> = new Set<SaveState>(['error', 'overdue'])

/** The sheet on which one chapter is written. */
export function ChapterPaper({
  project,
  chapterId,
  chapter,
  volumeTitle,
  notice,
  report,
  view,
  onViewChange,
  onShowChapters,
  onEditChapter,
}: ChapterPaperProps) {
  const { id: projectId, language } = project
  // State and not a ref, because the sheet has to be drawn again once the element exists; until
  // then `useFooterDrawer` gets null.
  const [paper, setPaper] = useState<HTMLElement | null>(null)
  const live = useChapterLiveSnapshot()
  const durability = useChapterDurability(chapterId)
  const { set: setWordCount } = live.wordCount
  // Holds only what the editor itself has counted, and undefined until then. The live word count
  // also takes the stored number, so it can't tell the two apart.
  const [counted] = useState(() => createValueStore<CountedChapter | undefined>(undefined))
  // Depends on the chapter's id and not on its record. If each refreshed record ran this, a stored
  // 1200 would overwrite a counted 1250 and `counted` would be emptied while the author writes.
  useLayoutEffect(() => {
    // The editor counts as soon as the text is there, and then knows better.
    setWordCount(chapter?.wordCount ?? 0)
    counted.set(undefined)
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [setWordCount, counted, chapterId])
  const noteWordCount = useCallback(
    (count: number) => {
      setWordCount(count)
      // The id goes along, so that a reader can tell for which chapter the count was made.
      counted.set({ chapterId, count })
    },
    [setWordCount, counted, chapterId],
  )
  const history = useChapterHistory(chapter, language)
  const [isCopying, setCopying] = useState(false)
  const copyForPlatform = useCallback(() => setCopying(true), [])
  const issues = useChapterIssues(chapterId, live.editorRef)
  const [assetSource, setAssetSource] = useState<NotedPassage>()
  const { editorRef, selection } = live
  const keepAsAsset = useCallback(() => {
    // Read at the call and not while drawing, so the callback stays the same while the selection
    // changes. With nothing selected, or nothing left after trimming, no dialog opens. The passage
    // is noted together with the whole text as it is at this moment.
    const selected = selection.getSnapshot()
    const passage = selected && trimPassage(selected)
    if (passage) setAssetSource(notePassage(editorRef.current?.getPlainText() ?? '', passage))
  }, [editorRef, selection])
  const pulledOut = useFooterDrawer(paper, FOOTER_PX)
  const [isAsked, setAsked] = useState(false)
  const { saving } = durability
  // The snapshot is a boolean, so this draws the sheet anew only when the danger begins or ends.
  // From 'error' to 'overdue' it stays true, and nothing is drawn for it.
  const isInDanger = useSyncExternalStore(saving.subscribe, () =>
    IN_DANGER.has(saving.getSnapshot().saveState),
  )
  // Being asked for or in danger outranks the drawer and gives the full 56 px. Otherwise the
  // height is what was pulled out, and at 0 the footer isn't mounted.
  const footerReveal = isAsked || isInDanger ? FOOTER_PX : pulledOut

  // The footer is asked for first and the save isn't awaited, so it comes out at once and not when
  // the save has ended.
  useCommandHandler('writing.saveDraft', () => {
    setAsked(true)
    void durability.handleSaveDraftManually()
  })

  // The margin centres the column but never falls below 24 px. With a column of 640 px, a sheet of
  // 1000 px leaves 180 on each side; one of 660 would leave 10, so 24 holds and the column gets
  // narrower.
  return (
    <div className="@container/desk relative flex h-full">
      <section
        ref={setPaper}
        style={
          {
            '--prose-column': manuscriptCountsWords(language) ? '600px' : '640px',
            '--prose-margin': 'max(24px, (100% - var(--prose-column)) / 2)',
          } as CSSProperties
        }
        // Whoever writes on has read the answer.
        onKeyDown={() => setAsked(false)}
        data-immersive={view.isImmersive || undefined}
        className="@container/paper relative flex h-full min-w-0 grow flex-col rounded-ss-(--radius-container) border-t border-(--color-border) bg-(--color-background-surface) data-immersive:rounded-se-(--radius-container) data-immersive:border-x"
      >
        {chapter && (
          <EditorHeader
            chapter={chapter}
            volumeTitle={volumeTitle}
            language={language}
            wordCount={live.wordCount}
            counted={counted}
            editorRef={live.editorRef}
            view={view}
            onViewChange={onViewChange}
            onShowChapters={onShowChapters}
            history={history.actions}
            onEditChapter={onEditChapter}
            onCopyForPlatform={copyForPlatform}
            isReportOpen={report.isOpen}
            onToggleReport={report.toggle}
          />
        )}
        <div className="px-(--prose-margin) not-empty:pt-4">{notice}</div>
        <ChapterProse
          projectId={projectId}
          chapterId={chapterId}
          title={chapter?.title ?? ''}
          manuscriptLanguage={language}
          view={view}
          issues={issues}
          editorRef={live.editorRef}
          selection={live.selection}
          onKeepAsAsset={keepAsAsset}
          onSaveStatus={durability.handleSaveStatus}
          onLocalSave={durability.handleLocalSave}
          onSelectionChange={live.handleSelectionChange}
          onWordCountChange={noteWordCount}
        />
        {chapter && (
          <PetFollowsWriting
            projectId={projectId}
            chapterId={chapterId}
            target={chapter.estimatedWordCount || USUAL_CHAPTER_WORD_COUNT}
            countsWords={manuscriptCountsWords(language)}
            counted={counted}
            saving={saving}
          />
        )}
        <SelectionActions selection={live.selection} onKeepAsAsset={keepAsAsset} />
        {assetSource && (
          <AssetFromPassage
            projectId={projectId}
            chapterId={chapterId}
            {...assetSource}
            onClose={() => setAssetSource(undefined)}
          />
        )}
        {history.dialog}
        {isCopying && (
          <PlatformCopyDialog project={project} chapterId={chapterId} onClose={() => setCopying(false)} />
        )}
        {footerReveal > 0 && (
          // Over the free end of the prose, so that no line moves.
          <div className="absolute inset-x-0 bottom-0 overflow-hidden" style={{ height: footerReveal }}>
            <WritingEditorFooter
              projectId={projectId}
              chapterId={chapterId}
              language={language}
              wordCount={live.wordCount}
              caretWordIndex={live.caretWordIndex}
              saving={saving}
            />
          </div>
        )}
      </section>
      {chapter && report.isKept && (
        <Activity key={chapterId} mode={report.isOpen ? 'visible' : 'hidden'}>
          <ChapterReportPanel
            chapter={chapter}
            language={language}
            issues={issues}
            saving={saving}
            onLocate={(quote) => live.editorRef.current?.locateMentionText(quote)}
            onClose={() => {
              // Closing only hides the panel, and a hidden element can't keep the focus. Without
              // the next call the author would have to click into the prose before writing on.
              report.close()
              // What had the keyboard goes with the report.
              live.editorRef.current?.focus()
            }}
          />
        </Activity>
      )}
    </div>
  )
}
