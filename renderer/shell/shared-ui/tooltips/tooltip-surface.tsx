import type { HTMLAttributes } from 'react'
import { cn } from '../../cn.ts'

/** Looks like a tooltip. For tips that belong to a place in a drawing, which their owner puts there. */
export function TooltipSurface({ className, ...attributes }: HTMLAttributes<HTMLDivElement>) {
  return (
    <div
      {...attributes}
      className={cn(
        'ls-tooltip-surface rounded-(--radius-element) bg-(--color-background-inverted) px-2 py-1',
        'text-(length:--text-supporting-size) text-(--color-text-inverted)',
        className,
      )}
    />
  )
}
