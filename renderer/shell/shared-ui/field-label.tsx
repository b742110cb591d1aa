import type { LabelHTMLAttributes } from 'react'
import { cn } from '../cn.ts'

/** The visible label of a field that workspaces compose themselves; the kit's own inputs bring theirs. */
export function FieldLabel({ className, ...label }: LabelHTMLAttributes<HTMLLabelElement>) {
  return (
    <label
      {...label}
      className={cn(
        'block text-(length:--text-body-size)/(--text-body-leading) font-medium text-(--color-text-primary)',
        className,
      )}
    />
  )
}
