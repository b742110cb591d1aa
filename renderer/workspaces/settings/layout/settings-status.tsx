import type { ReactNode } from 'react'
import { cn } from '../../../shell/index.ts'

const TONES = {
  // That all is well needs no colour.
  muted: 'text-(--color-text-secondary)',
  positive: 'text-(--color-text-secondary)',
  warning: 'text-(--color-text-warning)',
  destructive: 'text-(--color-text-error)',
}

interface SettingsStatusProps {
  children: ReactNode
  tone?: keyof typeof TONES
  className?: string
}

/** A few words on how a setting stands, beside its control. */
export function SettingsStatus({ children, tone = 'muted', className }: SettingsStatusProps) {
  return (
    <span data-settings-status={tone} className={cn('text-sm leading-5', TONES[tone], className)}>
      {children}
    </span>
  )
}
