/*
 * Shows the title, volume and progress of the chapter being written, and the tools around it. The
 * header is memoized and takes its fast-moving values as stores, so typing redraws `WordProgress`
 * and not the whole row. `counted` tells when the editor has the text of this very chapter, which
 * dictation waits for. The number of open findings goes to both the report button and the overflow
 * menu. Whether `onEditChapter` is present decides if the tools that need a living chapter appear
 * at all.
 */
import { ClipboardCheck, Feather, PanelLeftOpen } from 'lucide-react'
import { memo, type RefObject, useSyncExternalStore } from 'react'
import {
  type OpenChapter,
  manuscriptCountsWords,
  type ProjectLanguage,
  USUAL_CHAPTER_WORD_COUNT,
} from '../../../../../shared/novel/index.ts'
import type { ChapterEditorHandle, ValueStore } from '../../../../editor/index.ts'
import { Button, Heading, showWholeWhenCutOff, Text } from '../../../../kit/index.ts'
import { cn, useTranslation } from '../../../../shell/index.ts'
import { VoiceMic } from '../../../../voice/index.ts'
import { ChapterHistory } from '../history/chapter-history.tsx'
import type { ChapterHistoryActions } from '../history/use-chapter-history.tsx'
import type { CountedChapter } from '../pet/pet-follows-writing.tsx'
import { useOpenFindings } from '../report/chapter-issues.ts'
import { ReadAloud } from '../speech/read-aloud.tsx'
import type { EditorViewOptions } from '../use-editor-view-options.ts'
import { askAboutChapter } from './ask-about-chapter.ts'
import { ChapterNotes } from './chapter-notes.tsx'
import { EditorOverflowMenu } from './editor-overflow-menu.tsx'
import { StoryRecordControl } from './story-record-control.tsx'
import { WritingThemeSelector } from './writing-theme-selector.tsx'

interface EditorHeaderProps {
  chapter: OpenChapter
  volumeTitle: string | undefined
  language: ProjectLanguage
  /**
   * Passed on unread: subscribing in the header itself would draw every tool again at each count.
   */
  wordCount: ValueStore<number>
  /** What the editor has counted, as soon as it has the text. */
  counted: ValueStore<CountedChapter | undefined>
  /**
   * Read only when a tool is used, as the editor may not be mounted when the header is drawn.
   */
  editorRef: RefObject<ChapterEditorHandle | null>
  view: EditorViewOptions
  onViewChange: (change: Partial<EditorViewOptions>) => void
  /** Present while the chapters are out of sight. */
  onShowChapters: (() => void) | undefined
  /**
   * Spread into `ChapterHistory` as they are, so these names must match its props.
   */
  history: ChapterHistoryActions
  /** Absent for a chapter that is gone. */
  onEditChapter: ((chapterId: string) => void) | undefined
  onCopyForPlatform: () => void
  isReportOpen: boolean
  /**
   * Serves for opening and closing alike. The menu gets it only while the report is closed, so
   * there it can only open.
   */
  onToggleReport: () => void
}

/** What is being written, and the few things an author may want to change about the room. */
export const EditorHeader = memo(function EditorHeader({
  chapter,
  volumeTitle,
  language,
  wordCount,
  counted,
  editorRef,
  view,
  onViewChange,
  onShowChapters,
  history,
  onEditChapter,
  onCopyForPlatform,
  isReportOpen,
  onToggleReport,
}: EditorHeaderProps) {
  const { t } = useTranslation()
  // The value is undefined until the findings are known, and the count is then 0, just as for a
  // chapter without any.
  const { value: findings } = useOpenFindings(chapter.projectId, chapter.id)
  const issueCount = findings?.length ?? 0
  // The snapshot is reduced to a yes or no, so a new count of the same chapter draws nothing
  // again. After a change of chapter the store may still hold the earlier one, whose id does not
  // match; the microphone is disabled until it does.
  const isOpen = useSyncExternalStore(
    counted.subscribe,
    () => counted.getSnapshot()?.chapterId === chapter.id,
  )
  // A chapter with no planned length, or one of 0, is measured against the usual length. The tools
  // in the slot are keyed by the chapter's id, so React discards them with their state on a change
  // and mounts new ones. Dictated text goes through `editorRef` with `?.` and is dropped if no
  // editor is there.
  return (
    <header className="relative flex flex-wrap items-center gap-x-0.5 gap-y-2 px-(--prose-margin) pt-5 pb-3">
      <div className="min-w-0 grow basis-full @min-[640px]/paper:basis-0">
        <Heading level={2} accessibilityLevel={1} maxLines={1} lang={language} className="manuscript">
          {chapter.title}
        </Heading>
        <Text type="supporting" display="block" className="flex whitespace-pre tabular-nums">
          <span lang={language} onPointerEnter={showWholeWhenCutOff} className="truncate">
            {volumeTitle ?? t('editor.defaultVolumeName')}
          </span>
          <span>
            {` / ${t('editor.header.inProgress')} · `}
            <WordProgress
              wordCount={wordCount}
              target={chapter.estimatedWordCount || USUAL_CHAPTER_WORD_COUNT}
              language={language}
            />
          </span>
        </Text>
      </div>
      {onShowChapters && (
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={PanelLeftOpen}
          label={t('editor.tree.expandSidebar')}
          onClick={onShowChapters}
          // Beside the column where there is room, so that the title stays where the prose begins.
          className="@min-[730px]/paper:absolute @min-[730px]/paper:start-[calc(var(--prose-margin)-40px)]"
        />
      )}
      <ChapterNotes
        chapter={chapter}
        language={language}
        onEditOutline={onEditChapter && (() => onEditChapter(chapter.id))}
      />
      <ChapterHistory chapterId={chapter.id} {...history} />
      {onEditChapter && (
        <>
          <StoryRecordControl chapter={chapter} />
          {/* They go with their chapter: nothing that was said in one may land in the next. */}
          <span key={chapter.id} data-editor-tools-slot="" className="contents">
            <ReadAloud language={language} editorRef={editorRef} />
            <VoiceMic
              language={language}
              field="[data-chapter-prose]"
              isDisabled={!isOpen}
              onFinal={(text) => editorRef.current?.insertDictatedText(text)}
            />
          </span>
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={Feather}
            label={t('editor.continueWithAi')}
            onClick={() => askAboutChapter(chapter, t('editor.continueWithAi.request'))}
          />
          <ReportButton issueCount={issueCount} isOpen={isReportOpen} onToggle={onToggleReport} />
        </>
      )}
      <WritingThemeSelector />
      <div className="-me-2 flex">
        <EditorOverflowMenu
          language={language}
          view={view}
          onViewChange={onViewChange}
          onCopyForPlatform={onEditChapter && onCopyForPlatform}
          issueCount={issueCount}
          onOpenReport={onEditChapter && !isReportOpen ? onToggleReport : undefined}
        />
      </div>
    </header>
  )
})

/**
 * Takes the bare number, so the button knows nothing of the findings themselves.
 */
interface ReportButtonProps {
  issueCount: number
  isOpen: boolean
  onToggle: () => void
}

/**
 * With 3 findings the button shows the figure 3 in the colour of a warning and is labelled with
 * the title and "· 3"; with none it is a plain icon.
 */
function ReportButton({ issueCount, isOpen, onToggle }: ReportButtonProps) {
  const { t } = useTranslation()
  // Used alone as the tooltip, while the label adds the number for those who cannot see it.
  const title = t('editor.report.title')
  const hasIssues = issueCount > 0
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly={!hasIssues}
      icon={ClipboardCheck}
      label={hasIssues ? `${title} · ${issueCount}` : title}
      tooltip={title}
      aria-pressed={isOpen}
      className={cn(
        'aria-pressed:bg-(--color-neutral)',
        hasIssues && 'text-(--color-text-warning) tabular-nums',
      )}
      onClick={onToggle}
    >
      {hasIssues ? issueCount : undefined}
    </Button>
  )
}

/**
 * `target` is a plain number, since it changes with the plan and not with the typing; only
 * `wordCount` has to be a store.
 */
interface WordProgressProps {
  wordCount: ValueStore<number>
  target: number
  language: ProjectLanguage
}

/** The only part of the header that follows the keys. */
function WordProgress({ wordCount, target, language }: WordProgressProps) {
  const { t, lang } = useTranslation()
  // Subscribed to here, at the lowest place that needs it, so a new count redraws this text alone.
  const current = useSyncExternalStore(wordCount.subscribe, wordCount.getSnapshot)
  // The caption follows the manuscript's language and the figures follow that of the interface:
  // 1234 reads "1,234" in English.
  return t(
    manuscriptCountsWords(language) ? 'editor.header.wordProgressWords' : 'editor.header.wordProgress',
    { current: current.toLocaleString(lang), target: target.toLocaleString(lang) },
  )
}
