import type { ReactNode } from 'react'
import { Icon, Spinner } from '../../../kit/index.ts'
import { cn } from '../../cn.ts'

export type StatusTone = 'neutral' | 'working' | 'success' | 'warning' | 'error'

interface StatusMessageProps {
  tone?: StatusTone
  children: ReactNode
  /** What can be done about it, after the text. */
  action?: ReactNode
  className?: string
  /** Whether a change of it is read aloud; an error at once, the rest at the next pause. */
  announce?: boolean
}

const ICONS = { neutral: 'info', success: 'success', warning: 'warning', error: 'error' } as const
const TEXT_COLORS: Partial<Record<StatusTone, string>> = {
  success: 'text-(--color-text-success)',
  warning: 'text-(--color-text-warning)',
  error: 'text-(--color-text-error)',
}

/** One line in the flow of the page that says how something stands. */
export function StatusMessage({
  tone = 'neutral',
  children,
  action,
  className,
  announce = true,
}: StatusMessageProps) {
  const role = tone === 'error' ? 'alert' : 'status'
  return (
    <div
      data-feedback-tone={tone}
      role={announce ? role : undefined}
      aria-atomic={announce || undefined}
      className={cn('flex items-start gap-2', className)}
    >
      <span
        aria-hidden="true"
        className={cn('flex h-5 w-4 shrink-0 items-center justify-center', TEXT_COLORS[tone])}
      >
        {tone === 'working' ? <Spinner size="sm" shade="subtle" /> : <Icon icon={ICONS[tone]} />}
      </span>
      <span className="min-w-0 wrap-anywhere">{children}</span>
      {/* A small button is higher than a line of text. */}
      {action !== undefined && <span className="-my-1 shrink-0">{action}</span>}
    </div>
  )
}
