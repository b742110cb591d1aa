import { memo } from 'react'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { excerptOf, type ProseRow } from './compute-prose-diff.ts'

/** Paragraphs have a type of their own; in prose they take that of what they stand in. */
export const PROSE_PARAGRAPH =
  'manuscript [font-size:inherit] [line-height:inherit] wrap-anywhere whitespace-pre-wrap'

interface ProseParagraphProps {
  row: ProseRow
  /** Nothing was there before: what is new needs no marks then. */
  isFirstWrite: boolean
  isHidden?: boolean
  /** Only as much of it as tells the change. */
  isExcerpt?: boolean
  className?: string
}

/** One paragraph, with what was struck out and what was written since. */
export const ProseParagraph = memo(function ProseParagraph({
  row: { id, changed, segments, isBlank },
  isFirstWrite,
  isHidden,
  isExcerpt = false,
  className,
}: ProseParagraphProps) {
  const { t } = useTranslation()
  const shown = isExcerpt && changed ? excerptOf(segments) : segments
  return (
    <p
      data-row={id}
      data-changed={changed || undefined}
      hidden={isHidden}
      className={cn(
        PROSE_PARAGRAPH, // It would show what is hidden.
        isExcerpt && !changed && !isHidden && 'line-clamp-1',
        className,
      )}
    >
      {shown.map(({ value: text, added, removed }, index) => {
        if (isFirstWrite || !(added || removed)) return isBlank ? '\u00a0' : text
        const value = isBlank ? (
          <span className="font-(family-name:--font-family-body) text-(length:--text-supporting-size)">
            {t('editor.proseDiff.blankLine')}
          </span>
        ) : (
          text
        )
        return removed ? (
          <del
            key={index}
            // A line through it would hide a 一. Where words have spaces between them, old and new ones have, too.
            className="rounded-(--radius-inner) bg-(--color-error-muted) text-(--color-text-secondary) no-underline [&:not(:lang(zh),:lang(ja),:lang(th))+ins]:ms-[0.25em]"
          >
            {value}
          </del>
        ) : (
          <ins
            key={index}
            className="underline decoration-(--color-success) decoration-[1.5px] underline-offset-[5px]"
          >
            {value}
          </ins>
        )
      })}
    </p>
  )
})
