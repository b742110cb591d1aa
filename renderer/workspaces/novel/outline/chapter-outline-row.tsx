/*
 * Shows one chapter in the outline as two editable texts, its title and its summary, with point of
 * view and length beside the title. Both texts go through the same path: textOf gives OutlineText
 * what is stored, where unsaved words are kept and how to save them. After a save the row tells
 * its owner through onSaved, and the owner hands the new text back in with the chapter. What is
 * being written is reported separately through onWrite.
 */
import { memo, useCallback } from 'react'
import { type ChapterOutline, numberInTitle, type ProjectRecord } from '../../../../shared/novel/index.ts'
import { quillVane, useLength, useTranslation } from '../../../shell/index.ts'
import { PovSelector } from '../pov-selector.tsx'
import { OutlineText } from './outline-text.tsx'
import { chapterTextKeys } from './text-keys.ts'

/**
 * The names serve twice: they pick the key for unsaved words, and they are the chapter's own field
 * names in reading and updating. A key that is no field of the chapter would break textOf.
 */
type Field = keyof ReturnType<typeof chapterTextKeys>

interface ChapterOutlineRowProps {
  project: ProjectRecord
  chapter: ChapterOutline
  /** It says its place, unless its title does. */
  hasNumber: boolean
  /**
   * At 0 nothing is written, but the column keeps its least width.
   */
  wordCount: number
  /** It was deleted elsewhere, with words on the screen that were not saved. */
  isGone: boolean
  /** Both must be lasting functions. */
  onSaved: (chapterId: string, change: Partial<ChapterOutline>) => void
  /**
   * Called with the chapter while a text is open or unsaved, and with undefined once it is
   * neither.
   */
  onWrite: (unsavedKey: string, chapter: ChapterOutline | undefined) => void
}

/** What a chapter is called and what is to happen in it. */
export const ChapterOutlineRow = memo(function ChapterOutlineRow({
  project,
  chapter,
  hasNumber,
  wordCount,
  isGone,
  onSaved,
  onWrite,
}: ChapterOutlineRowProps) {
  const { t } = useTranslation()
  const lengthOf = useLength()
  const { id, orderIndex, povType, povAssetId } = chapter
  // Builds what both texts have in common. For 'title' it reads chapter.title, and a save sends
  // title and before.title and leaves the summary alone.
  const textOf = (field: Field) => ({
    unsavedKey: chapterTextKeys(id)[field],
    language: project.language,
    stored: chapter[field],
    isGone,
    save: async (text: string, before: string | undefined) => {
      // The text the author started from goes along, so that a change made elsewhere can be
      // noticed. If the update is refused, onSaved is skipped and the error reaches OutlineText.
      const saved = await quillVane.updateChapter({ id, [field]: text, before: { [field]: before } })
      // Passes on the text that came back from the update, not the one that was typed.
      onSaved(id, { [field]: saved[field] })
    },
    // A chapter that is not found, or a field without a value, counts as empty text.
    readStored: async () => (await quillVane.getChapterSummary({ id }))?.[field] ?? '',
  })
  const { title, outlineSummary } = chapterTextKeys(id)
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)] border-t border-(--color-border) py-2">
      {hasNumber && (
        <span className="min-w-8 py-1 pe-2 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums">
          {numberInTitle(chapter.title) === null && orderIndex}
        </span>
      )}
      <div className="col-end-3 min-w-0">
        <div className="flex items-start gap-4">
          <div className="min-w-0 grow">
            <OutlineText
              {...textOf('title')}
              isTitle
              label={t('editor.chapter.titleLabel')}
              placeholder={t('editor.chapter.titlePlaceholder')}
              className="manuscript font-semibold"
              onWrite={useUnsavedReport(onWrite, title, chapter)}
            />
          </div>
          {!isGone && (
            <>
              <PovSelector
                isSmall
                projectId={project.id}
                chapterId={id}
                povType={povType}
                povAssetId={povAssetId}
                className="shrink-0 [&_button]:max-w-40 [&_button]:font-normal [&_button]:text-(--color-text-secondary)"
              />
              <span className="min-w-18 shrink-0 py-1 text-end text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums">
                {wordCount > 0 && lengthOf(wordCount, project.language)}
              </span>
            </>
          )}
        </div>
        <OutlineText
          {...textOf('outlineSummary')}
          label={t('editor.chapter.outlineLabel')}
          placeholder={t('editor.chapter.outlinePlaceholder')}
          onWrite={useUnsavedReport(onWrite, outlineSummary, chapter)}
        />
      </div>
    </div>
  )
})

/**
 * A hook, so both calls in the row must run at each drawing, in the same order. The callback
 * changes with the chapter; OutlineText then reports again, and the owner holds the current record
 * instead of an old one.
 */
const useUnsavedReport = (
  onWrite: ChapterOutlineRowProps['onWrite'],
  unsavedKey: string,
  chapter: ChapterOutline,
) =>
  useCallback(
    (isUnsaved: boolean) => onWrite(unsavedKey, isUnsaved ? chapter : undefined),
    [onWrite, unsavedKey, chapter],
  )
