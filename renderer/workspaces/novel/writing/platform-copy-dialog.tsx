/*
 * Reads a chapter once the editors have saved, and lays it out for the chosen platform as title,
 * prose and, where there is one, author's note, each with its own copy button. The read yields
 * plain paragraphs and the list of chapters; the layout is worked out from them on each render, so
 * another platform needs no new read. Until there is a value, the dialog shows either loading or
 * an error that can be retried.
 */
import { type ReactNode, useId, useState } from 'react'
import {
  chapterBlocks,
  type ExportPresetId,
  manuscriptCountsWords,
  planPlatformCopy,
  type ProjectRecord,
} from '../../../../shared/novel/index.ts'
import { Heading, Text } from '../../../kit/index.ts'
import {
  CopyButton,
  Delayed,
  ErrorState,
  LoadingState,
  quillVane,
  settleEditors,
  TaskDialog,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { PlatformChoice } from '../platform-choice.tsx'
import { getLiveNote } from './notes/author-note-draft.ts'

interface PlatformCopyDialogProps {
  project: ProjectRecord
  chapterId: string
  onClose: () => void
}

/** A chapter in the pieces for which a platform has fields, each as the platform wants it. */
export function PlatformCopyDialog({ project, chapterId, onClose }: PlatformCopyDialogProps) {
  // Two languages are at work: `lang` formats the figures of the interface, `language` belongs to
  // the manuscript and marks its text.
  const { t, lang } = useTranslation()
  const { id: projectId, language, submissionPlatform } = project
  // The project's platform is only the starting value. Another choice lives in this state and goes
  // when the dialog unmounts.
  const [preset, setPreset] = useState<ExportPresetId>(submissionPlatform ?? 'generic')
  const { value, error, refresh } = useRead(
    `platform-copy:${chapterId}`,
    async () => {
      // Must come before the read: the chapter is fetched from storage, and words still on their
      // way there would be missing from the copy.
      await settleEditors()
      const [chapter, chapters] = await Promise.all([
        quillVane.getChapter({ id: chapterId }),
        quillVane.listChapters({ projectId }),
      ])
      // Ends up in `error`, so a deleted chapter gets the retry message and not an endless loading
      // state.
      if (!chapter) throw new Error('The chapter is gone')
      const paragraphs = chapterBlocks(chapter.content, chapter.plainText).map(({ text }) => text)
      // A note being edited wins over the stored one. With `??` even an emptied draft wins, so a
      // note that was just cleared does not come back from storage.
      const authorNote = getLiveNote(chapterId) ?? chapter.authorNote
      return { chapter: { ...chapter, authorNote, paragraphs }, chapters }
    },
    { shows: ['outline', 'prose'], projectId },
  )
  const copy = value && planPlatformCopy({ ...value, preset })
  const countKey = manuscriptCountsWords(language)
    ? 'editor.footer.currentWordsWords'
    : 'editor.footer.currentWords'
  // The dialog is open for as long as it is mounted; closing is left to the parent through
  // `onClose`.
  return (
    <TaskDialog
      isOpen
      size="md"
      title={t('editor.platformCopy.openButton')}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
    >
      <div className="flex flex-col gap-5">
        <PlatformChoice value={preset} notices={copy?.notices ?? []} onChange={setPreset} />
        {copy ? (
          <>
            <Piece label={t('editor.chapter.titleLabel')} text={copy.titleText} language={language} />
            <Piece label={t('editor.prose')} text={copy.bodyText} language={language}>
              {t(countKey, { count: copy.wordCount.toLocaleString(lang) })}
            </Piece>
            {copy.authorNoteText && (
              <Piece
                label={t('editor.platformCopy.authorNote')}
                text={copy.authorNoteText}
                language={language}
              />
            )}
          </>
        ) : error === undefined ? (
          <Delayed>
            <LoadingState>{t('common.loading')}</LoadingState>
          </Delayed>
        ) : (
          <ErrorState retry={refresh}>{t('editor.openFailed')}</ErrorState>
        )}
      </div>
    </TaskDialog>
  )
}

interface PieceProps {
  label: string
  text: string
  language: string
  /** Beside the label. */
  children?: ReactNode
}

/**
 * The text shown is the very string that the button copies, so what the author sees, line breaks
 * and indents included, is what they paste.
 */
function Piece({ label, text, language, children }: PieceProps) {
  // Ties the section to its heading, which makes it a region that can be found by its label.
  const id = useId()
  return (
    <section aria-labelledby={id}>
      <header className="mb-1 flex items-center gap-2">
        <Heading level={4} accessibilityLevel={3} id={id}>
          {label}
        </Heading>
        <Text type="supporting" className="me-auto tabular-nums">
          {children}
        </Text>
        <div className="flex items-center">
          <CopyButton text={text} />
        </div>
      </header>
      <div
        lang={language}
        // The keyboard has to scroll it.
        tabIndex={0}
        className="manuscript max-h-[30dvh] overflow-y-auto rounded-(--radius-inner) bg-(--color-background-muted) px-3 py-2 leading-6 wrap-anywhere whitespace-pre-wrap"
      >
        {text}
      </div>
    </section>
  )
}
