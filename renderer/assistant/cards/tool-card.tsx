import type { FocusEvent, ReactNode, Ref } from 'react'
import { Card } from '../../kit/index.ts'
import { cn } from '../../shell/index.ts'

interface ToolCardProps {
  /** What a screen reader calls it. */
  label: string
  /** It asks the author something. */
  isWaiting?: boolean
  ref?: Ref<HTMLDivElement>
  onFocus?: (event: FocusEvent) => void
  onPointerEnter?: () => void
  children: ReactNode
}

/** The frame of a card that has more to say than one line. */
export function ToolCard({
  label,
  isWaiting = false,
  ref,
  onFocus,
  onPointerEnter,
  children,
}: ToolCardProps) {
  return (
    <Card
      ref={ref}
      role="group"
      aria-label={label}
      onFocus={onFocus}
      onPointerEnter={onPointerEnter}
      padding={3}
      className={cn('flex flex-col gap-3', isWaiting && 'border border-(--color-border-emphasized)')}
    >
      {children}
    </Card>
  )
}
