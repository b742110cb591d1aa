import type { ReactNode } from 'react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { StatusMessage } from './status-message.tsx'

interface ErrorStateProps {
  children: ReactNode
  /** The way on. */
  action?: ReactNode
  /** In place of an `action`, for what may well work the next time. */
  retry?: () => unknown
  className?: string
}

/** Wherever something has failed: what it was, and the way on. */
export function ErrorState({ children, action, retry, className }: ErrorStateProps) {
  const { t } = useTranslation()
  const again = retry && (
    <Button
      size="sm"
      label={t('common.retry')}
      clickAction={async () => {
        await retry()
      }}
    />
  )
  return (
    <StatusMessage tone="error" className={className} action={again ?? action}>
      {children}
    </StatusMessage>
  )
}
