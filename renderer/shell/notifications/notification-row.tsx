/*
 * Draws one notification as a list row: an icon, the title, a line of context and facts, the time
 * and the unread marks. Outcome and attention together give the tone, which picks the icon and its
 * colour. The row keeps no read state of its own; a click hands the whole item to the caller.
 */
import { ArrowDownToLine, Newspaper } from 'lucide-react'
import type { DisplayedNotification } from '../../../shared/notifications/requests.ts'
import { Icon, ListItem, Spinner, Text, VisuallyHidden } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { formatFriendlyDate } from '../novel/dates.ts'
import { useClock } from '../novel/use-clock.ts'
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
  const now = useClock()
  const titleOf = useNotificationTitle()
  const { kind, display, attention, occurredAt, count } = item
  // A silent notification never counts as unread, even if its reading time is null.
  const isUnread = item.readAt === null && attention !== 'silent'
  // What the title or the last line says is not said twice.
  const context = display.context ?? (isAboutProgram(kind) ? null : t(`notifications.kind.${kind}`))
  // An entry that doesn't apply is false and is filtered out before joining. A batch may give its
  // start and then its outcome; a row that waits for the user gives no outcome, since the warning
  // label says it. If nothing is left, the empty string also drops the dot after the context. An
  // unknown outcome falls back to a general text.
  const facts = [
    display.sourceAt !== null &&
      t('notifications.batchStarted', { time: formatNotificationTime(display.sourceAt, lang) }),
    !(attention === 'action' && item.outcome === 'waiting_user') &&
      t(outcomeKeys[item.outcome] ?? 'notifications.updated', { count }),
  ]
    .filter(Boolean)
    .join(' · ')
  // The time of the event must be a valid date, or toISOString throws and the row can't be drawn.
  // Unread is told twice: by a dot for the eye and by hidden words for screen readers.
  return (
    <ListItem
      data-notification-id={item.id}
      isSelected={selected}
      aria-current={selected ? 'page' : undefined}
      onClick={() => onSelect(item)}
      startContent={<NotificationIcon item={item} />}
      label={
        <span className="flex flex-wrap items-baseline gap-x-3">
          <Text
            maxLines={1}
            weight={isUnread ? 'semibold' : 'normal'}
            className={cn('min-w-0 basis-full', isAuthorsTitle(item) && 'manuscript leading-6')}
          >
            {titleOf(item)}
          </Text>
          <span className="flex min-w-0 flex-1 gap-1 text-(length:--text-supporting-size) font-normal text-(--color-text-secondary)">
            {/* Where it was gives way before what has happened. */}
            {context && (
              <span className="min-w-0 shrink-9999 truncate">
                {context}
                {facts && ' ·'}
              </span>
            )}{' '}
            <span className="min-w-0 truncate">{facts}</span>
          </span>
          {attention === 'action' && (
            <span className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-warning)">
              {t('notifications.waiting')}
            </span>
          )}
          <time
            dateTime={new Date(occurredAt).toISOString()}
            className="shrink-0 text-(length:--text-supporting-size) font-normal text-(--color-text-secondary) tabular-nums"
          >
            {formatFriendlyDate(occurredAt, t, now)}
          </time>
          {isUnread && <VisuallyHidden>{` · ${t('notifications.unread')}`}</VisuallyHidden>}
        </span>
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

/**
 * A new tone needs an entry here before the types pass; only working has none, because a spinner
 * is drawn for it.
 */
const ICONS: Record<Exclude<NotificationTone, 'working'>, string> = {
  success: 'success',
  error: 'error',
  warning: 'warning',
  waiting: 'clock',
  neutral: 'info',
}
/**
 * Tones without an entry keep the secondary icon colour.
 */
const COLORS: Partial<Record<NotificationTone, string>> = {
  error: 'text-(--color-text-error)',
  warning: 'text-(--color-text-warning)',
}

/**
 * The order of the cases matters. Release notes have their own icon whatever the tone, an update
 * only once it succeeded, so a running one still gets the spinner. Working must be ruled out
 * before the lookup in the icons.
 */
function NotificationIcon({ item: { kind, outcome, attention } }: Pick<NotificationRowProps, 'item'>) {
  const tone = notificationTone(outcome, attention)
  const box = cn('flex size-5 items-center justify-center text-(--color-icon-secondary)', COLORS[tone])
  return (
    <span aria-hidden="true" className={box}>
      {kind === 'release-notes' ? (
        <Icon icon={Newspaper} />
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
