import { ArrowDownToLine, BookOpen } from 'lucide-react'
import { Children, type ReactNode } from 'react'
import type { DisplayedNotification } from '../../../shared/notifications/requests.ts'
import { Icon, ListItem, Spinner, Text, VisuallyHidden } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { type NotificationTone, notificationTone, outcomeKeys } from './outcomes.ts'
import {
  formatNotificationTime,
  isAboutProgram,
  isAuthorsTitle,
  useNotificationTitle,
} from './use-notification-title.ts'

interface NotificationRowProps {
  item: DisplayedNotification
  selected: boolean
  onSelect: (item: DisplayedNotification) => void
}

export function NotificationRow({ item, selected, onSelect }: NotificationRowProps) {
  const { t, lang } = useTranslation()
  const titleOf = useNotificationTitle()
  const { kind, display, attention, occurredAt, count } = item
  const isUnread = item.readAt === null && attention !== 'silent'
  // What the title or the last line says is not said twice.
  const facts = [
    display.context ?? (isAboutProgram(kind) ? null : t(`notifications.kind.${kind}`)),
    display.sourceAt !== null &&
      t('notifications.batchStarted', { time: formatNotificationTime(display.sourceAt, lang) }),
    !(attention === 'action' && item.outcome === 'waiting_user') &&
      t(outcomeKeys[item.outcome] ?? 'notifications.updated', { count }),
  ]
  return (
    <ListItem
      data-notification-id={item.id}
      isSelected={selected}
      aria-current={selected ? 'page' : undefined}
      onClick={() => onSelect(item)}
      startContent={<NotificationIcon item={item} />}
      label={
        <Text
          maxLines={1}
          weight={isUnread ? 'semibold' : 'normal'}
          className={isAuthorsTitle(item) ? 'manuscript leading-6' : undefined}
        >
          {titleOf(item)}
        </Text>
      }
      description={
        <>
          <DottedLine>
            {facts}
            <time dateTime={new Date(occurredAt).toISOString()}>
              {formatNotificationTime(occurredAt, lang)}
            </time>
          </DottedLine>
          {isUnread && <VisuallyHidden>{` · ${t('notifications.unread')}`}</VisuallyHidden>}
          {attention === 'action' && (
            <span className="block text-(--color-text-warning)">{t('notifications.waiting')}</span>
          )}
        </>
      }
      endContent={
        isUnread && (
          <span
            aria-hidden="true"
            className="size-1.5 rounded-full bg-(--color-accent) forced-colors:bg-[CanvasText]"
          />
        )
      }
    />
  )
}

/** With a dot between two that stand in one line. Before the first of a line it lies outside, where it is cut off. */
function DottedLine({ children }: { children: ReactNode }) {
  return (
    <span className="block overflow-x-clip">
      <span className="-ms-3 flex flex-wrap">
        {Children.toArray(children).map((child, index) => (
          <span key={index} className="relative ps-3">
            {index > 0 && <span className="absolute start-0 w-3 text-center whitespace-pre"> · </span>}
            {child}
          </span>
        ))}
      </span>
    </span>
  )
}

const ICONS: Record<Exclude<NotificationTone, 'working'>, string> = {
  success: 'success',
  error: 'error',
  warning: 'warning',
  waiting: 'clock',
  neutral: 'info',
}
const COLORS: Partial<Record<NotificationTone, string>> = {
  error: 'text-(--color-text-error)',
  warning: 'text-(--color-text-warning)',
}

function NotificationIcon({ item: { kind, outcome, attention } }: Pick<NotificationRowProps, 'item'>) {
  const tone = notificationTone(outcome, attention)
  const box = cn('flex size-5 items-center justify-center text-(--color-icon-secondary)', COLORS[tone])
  return (
    <span aria-hidden="true" className={box}>
      {kind === 'release-notes' ? (
        <Icon icon={BookOpen} />
      ) : kind === 'update' && tone === 'success' ? (
        <Icon icon={ArrowDownToLine} />
      ) : tone === 'working' ? (
        <Spinner size="sm" shade="subtle" />
      ) : (
        <Icon icon={ICONS[tone]} />
      )}
    </span>
  )
}
