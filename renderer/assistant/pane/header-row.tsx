/*
 * Lays out the header in one row of fixed height: the left side takes the spare room and is the
 * container by whose width its content can adapt, and the right side follows it.
 */
import type { ReactNode } from 'react'
import { cn } from '../../shell/index.ts'

interface AssistantPaneHeaderRowProps {
  left: ReactNode
  right: ReactNode
  className?: string
}

export function AssistantPaneHeaderRow({ left, right, className }: AssistantPaneHeaderRowProps) {
  return (
    <header className={cn('flex h-12 shrink-0 items-center gap-0.5 ps-3 pe-2', className)}>
      <div className="@container flex min-w-0 grow items-center">{left}</div>
      {right}
    </header>
  )
}
