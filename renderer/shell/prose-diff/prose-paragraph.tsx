import { memo } from 'react'
import { cn } from '../cn.ts'
import type { ProseRow } from './compute-prose-diff.ts'

interface ProseParagraphProps {
  row: ProseRow
  /** Nothing was there before: what is new needs no marks then. */
  isFirstWrite: boolean
  isHidden?: boolean
  className?: string
}

/** One paragraph, with what was struck out and what was written since. */
export const ProseParagraph = memo(function ProseParagraph({
  row: { id, changed, segments },
  isFirstWrite,
  isHidden,
  className,
}: ProseParagraphProps) {
  return (
    <p
      data-row={id}
      data-changed={changed || undefined}
      hidden={isHidden}
      className={cn('wrap-anywhere whitespace-pre-wrap', className)}
    >
      {segments.map(({ value, added, removed }, index) => {
        if (isFirstWrite || !(added || removed)) return value
        return removed ? (
          <del
            key={index}
            className="text-(--color-text-secondary) decoration-(--color-error) decoration-[1.5px]"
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
