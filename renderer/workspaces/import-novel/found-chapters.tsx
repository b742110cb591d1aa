/*
 * Lists the chapters found in a manuscript and lets each be renamed, joined to the one before or
 * left out. `chapters` holds what was found and `edits` what the author has made of it, matched by
 * index; a change goes out through `onEdit` and comes back as new `edits`. The rows are numbered
 * from the edits by `countChapters`, which the dialog uses too, so both show the same numbers.
 * Ranges that `useWindowedRows` does not draw are replaced by one empty item of their height.
 */
import { memo } from 'react'
import {
  CHAPTER_TITLE_MAX_CHARS,
  type ImportChapterEdit,
  type ImportPreviewChapter,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { CheckboxInput, useWindowedRows } from '../../kit/index.ts'
import { StatusMessage, useRequired, useTranslation } from '../../shell/index.ts'

interface FoundChaptersProps {
  chapters: readonly ImportPreviewChapter[]
  /**
   * Runs parallel to `chapters`: the edit at an index belongs to the chapter at that index. A
   * chapter without an edit gets no row.
   */
  edits: readonly ImportChapterEdit[]
  /** The place of the first chapter that still needs a title, or -1. */
  untitled: number
  language: ProjectLanguage
  isDisabled: boolean
  /**
   * Gets only the fields that change. It has to stay the same function between renders, or the
   * `memo` around `FoundChapter` saves nothing.
   */
  onEdit: (index: number, change: Partial<ImportChapterEdit>) => void
}

const ROW_HEIGHT = 80
/** From here on the editor follows the keys late. */
const LONG_CHAPTER_CHARS = 200_000

/** The chapters of the manuscript. Their titles can be written over, and a chapter can join the one before it or stay out. */
export function FoundChapters({
  chapters,
  edits,
  untitled,
  language,
  isDisabled,
  onEdit,
}: FoundChaptersProps) {
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLOListElement>({
    count: chapters.length,
    rowHeight: ROW_HEIGHT,
    // Whoever wants to import is led there.
    keep: [untitled],
  })
  const orders = countChapters(edits)
  // The place of the first chapter that counts, or -1 when all are left out. Only rows after it
  // can join: with a title page left out at 0, `first` is 1 and the row at 2 is the first to get
  // the checkbox.
  const first = orders.indexOf(1)
  return (
    <ol ref={listRef} className="edge-to-edge mt-2 border-t border-(--color-border)">
      {parts.flatMap(({ from, to, isDrawn }) =>
        isDrawn ? (
          chapters.slice(from, to).map((chapter, offset) => {
            // `offset` counts within the drawn range, while edits, numbers and `onEdit` go by the
            // place in the whole list: offset 2 in a range from 40 is 42.
            const index = from + offset
            const edit = edits[index]
            return (
              edit && (
                <li
                  key={index}
                  {...rowProps(index)}
                  className="group ps-(--container-padding-inline-start) pe-(--container-padding-inline-end) pt-1.25 pb-1.75 not-first:border-t not-first:border-(--color-border)"
                >
                  <FoundChapter
                    index={index}
                    order={orders[index]}
                    canJoin={first >= 0 && first < index}
                    chapter={chapter}
                    edit={edit}
                    language={language}
                    isUntitled={index === untitled}
                    isDisabled={isDisabled}
                    onEdit={onEdit}
                  />
                </li>
              )
            )
          })
        ) : (
          <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
        ),
      )}
    </ol>
  )
}

/** The number that each chapter will have; none for one that joins another or stays out. */
export function countChapters(edits: readonly ImportChapterEdit[]): (number | undefined)[] {
  // 0 means that nothing has been numbered yet. A chapter marked to join then still gets a number,
  // as there is nothing to join: left out, joined, plain, joined gives undefined, 1, 2, undefined.
  let order = 0
  return edits.map(({ mergeWithPrevious, isLeftOut }) =>
    isLeftOut || (mergeWithPrevious && order > 0) ? undefined : ++order,
  )
}

/**
 * Built once for all rows. Its locale is the default of the runtime, not the language of the
 * novel.
 */
const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** How a chapter begins, up to a word that is whole. */
function beginningOf({ bodyPreview, charCount }: ImportPreviewChapter): string {
  if (charCount <= bodyPreview.length) return bodyPreview
  // The start of the last segment, which is dropped because the preview may have cut it in two:
  // "the tide went o" ends in a segment at 14 and becomes "the tide went…". An empty preview has
  // no segment, so `end` is undefined and only the ellipsis is left.
  const end = words.segment(bodyPreview).containing(bodyPreview.length - 1)?.index
  return `${bodyPreview.slice(0, end).trimEnd()}…`
}

interface FoundChapterProps {
  index: number
  order: number | undefined
  /** A chapter stands before it. */
  canJoin: boolean
  chapter: ImportPreviewChapter
  edit: ImportChapterEdit
  isUntitled: boolean
  language: ProjectLanguage
  isDisabled: boolean
  onEdit: FoundChaptersProps['onEdit']
}

/**
 * Memoized so that typing in one title draws only that row again. This works because the other
 * rows keep the same `edit` object; a join or a chapter left out also redraws the rows whose
 * number moves.
 */
const FoundChapter = memo(function FoundChapter({
  index,
  order,
  canJoin,
  chapter,
  edit,
  isUntitled,
  language,
  isDisabled,
  onEdit,
}: FoundChapterProps) {
  const { t } = useTranslation()
  const { isLeftOut = false } = edit
  // A row without a number is named after its place in the list instead, so its field still has a
  // label.
  const titleLabel = t('import.dialog.chapterTitle', { index: order ?? index + 1 })
  const { field, onInvalid } = useRequired<HTMLInputElement>(isUntitled ? titleLabel : undefined)
  // Hides a checkbox by opacity until its row is hovered or focused, it is ticked, or the pointer
  // is coarse. It stays in the tab order that way, so the keyboard can reach it and make it
  // visible.
  const choice =
    'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-checked:opacity-100 pointer-coarse:opacity-100'
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3">
      {chapter.volume && (
        <p
          lang={language}
          className="manuscript col-span-3 mt-1.5 mb-1 truncate text-(length:--text-supporting-size) text-(--color-text-secondary)"
        >
          {chapter.volume}
        </p>
      )}
      <span className="min-w-4 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
        {order}
      </span>
      <input
        ref={field}
        onInvalid={onInvalid}
        lang={language}
        aria-label={titleLabel}
        aria-invalid={(!isLeftOut && edit.title.trim() === '') || undefined}
        value={edit.title}
        maxLength={CHAPTER_TITLE_MAX_CHARS}
        disabled={isDisabled || isLeftOut}
        spellCheck={false}
        onChange={({ target }) => onEdit(index, { title: target.value })}
        className="manuscript -ms-2 h-7 min-w-0 truncate rounded-(--radius-element) border border-transparent bg-transparent px-1.75 font-semibold outline-none hover:border-(--color-border-emphasized) focus:border-(--focus-outline-color) focus:bg-(--color-background-surface) focus:outline-1 focus:outline-(--focus-outline-color) disabled:text-(--color-text-secondary) aria-invalid:border-(--color-error)"
      />
      <div className="flex items-center gap-3">
        {chapter.charCount > LONG_CHAPTER_CHARS && (
          <StatusMessage
            tone="warning"
            announce={false}
            className="text-(length:--text-supporting-size) text-(--color-text-warning)"
          >
            {t('import.dialog.longChapter')}
          </StatusMessage>
        )}
        {canJoin && !isLeftOut && (
          <CheckboxInput
            size="sm"
            label={t('import.dialog.mergePrevious')}
            value={edit.mergeWithPrevious}
            isDisabled={isDisabled}
            onChange={(mergeWithPrevious) => onEdit(index, { mergeWithPrevious })}
            className={choice}
          />
        )}
        <CheckboxInput
          size="sm"
          label={t('import.dialog.leaveOut')}
          value={isLeftOut}
          isDisabled={isDisabled}
          onChange={(isOut) => onEdit(index, { isLeftOut: isOut })}
          className={choice}
        />
      </div>
      <p
        lang={language}
        className="manuscript col-start-2 col-end-4 mt-0.5 line-clamp-2 text-[13px] leading-5 text-(--color-text-secondary)"
      >
        {beginningOf(chapter)}
      </p>
    </div>
  )
})
