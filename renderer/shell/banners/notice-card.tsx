/*
 * Draws a notice with an icon, the caller's content and a close button. It holds no state, so
 * closing only calls onClose, and the card stays until the caller stops rendering it.
 */
import type { ReactNode } from 'react'
import { Button, Icon } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'

interface NoticeCardProps {
  /**
   * Changes the ring, the icon and the icon's colour. The role stays "status" either way, so a
   * warning is announced as politely as any other notice.
   */
  isWarning: boolean
  /** Read, it is gone. */
  onClose: () => void
  className?: string
  children: ReactNode
}

/** Something that has happened, until its author has read it. */
export function NoticeCard({ isWarning, onClose, className, children }: NoticeCardProps) {
  const { t } = useTranslation()
  return (
    <div
      role="status"
      className={cn(
        'flex items-start gap-2 rounded-(--radius-container) bg-(--color-background-popover) py-2 ps-3 pe-1 ring-1 ring-(--color-border)',
        isWarning && 'ring-(--mark-finding)',
        className,
      )}
    >
      <span
        aria-hidden="true"
        className={cn('flex h-5 items-center', isWarning && 'text-(--color-text-warning)')}
      >
        <Icon icon={isWarning ? 'warning' : 'info'} />
      </span>
      <div className="min-w-0 grow">{children}</div>
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon="close"
        label={t('common.close')}
        className="-my-1"
        onClick={onClose}
      />
    </div>
  )
}
