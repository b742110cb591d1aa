/*
 * Draws a bell button that opens a popover with a short list of notifications. One hook supplies
 * the page, its loading and error states and the way to ask again; the unread count from that page
 * feeds the badge, the button's label and its dot. Choosing a row or the button at the bottom
 * closes the popover and goes to the notifications page.
 */
import { useNavigate } from '@tanstack/react-router'
import { Bell } from 'lucide-react'
import { useState } from 'react'
import { Badge, Button, Heading, List, Popover } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { ErrorState } from '../shared-ui/states/error-state.tsx'
import { NotificationRow } from './notification-row.tsx'
import { useNotificationPage } from './use-notification-page.ts'

const NEWEST = 5
const WIDTH = 400
/**
 * Kept free beside the popover in a narrow window: at 380 pixels it is 356 wide, and from 424 on
 * it has its full 400.
 */
const WINDOW_MARGIN = 24

/** The bell beside the window's arrows, and what it opens. */
export function NotificationCenter() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const [isOpen, setIsOpen] = useState(false)
  // Until a page is there, the count falls back to 0, so neither badge nor dot shows.
  const { page, loading, error, refresh } = useNotificationPage(NEWEST)
  // Whoever has seen that something waits for them needs no bell for it.
  const count = page?.unreadCount ?? 0
  const title = t('notifications.title')

  // With an id the page is told which notification was chosen; an empty search names none. The
  // popover is controlled by the state here, so it is closed explicitly.
  const openPage = (search: { notification?: string }) => {
    setIsOpen(false)
    void navigate({ to: '/notifications', search })
  }
  // An error comes before the list, even if a page is at hand. The loading text shows only while
  // there are no items, so a reload leaves rows standing. The dot is hidden from screen readers
  // because the button's label already carries the count.
  return (
    <Popover
      label={title}
      isOpen={isOpen}
      onOpenChange={setIsOpen}
      placement="below"
      alignment="start"
      width={Math.min(WIDTH, window.innerWidth - WINDOW_MARGIN)}
      content={
        <>
          <div className="flex items-center gap-2 px-4 pt-3 pb-2">
            <Heading level={4}>{title}</Heading>
            {count > 0 && <Badge variant="info" label={count} />}
          </div>
          <div aria-busy={loading} className="max-h-[min(380px,55dvh)] overflow-y-auto px-2 pb-2">
            {error ? (
              <div className="px-2 py-3">
                <ErrorState
                  action={
                    <Button variant="link" label={t('notifications.retry')} onClick={() => void refresh()} />
                  }
                >
                  {t(error)}
                </ErrorState>
              </div>
            ) : !page?.items.length ? (
              <p className="px-2 py-3 text-(--color-text-secondary)">
                {t(loading ? 'notifications.loading' : 'notifications.empty')}
              </p>
            ) : (
              <List aria-label={title}>
                {page.items.map((item) => (
                  <NotificationRow
                    key={item.id}
                    item={item}
                    selected={false}
                    onSelect={({ id }) => openPage({ notification: id })}
                  />
                ))}
              </List>
            )}
          </div>
          <div className="border-t border-(--color-border) p-2">
            <Button
              variant="ghost"
              label={t('notifications.viewAll')}
              onClick={() => openPage({})}
              className="w-full"
            />
          </div>
        </>
      }
    >
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon={Bell}
        label={count > 0 ? `${title} (${count})` : title}
        className="titlebar-no-drag relative"
        endContent={
          count > 0 && (
            <span
              aria-hidden="true"
              className="absolute end-1.5 top-1.5 size-1.5 rounded-full bg-(--color-accent) forced-colors:bg-[CanvasText]"
            />
          )
        }
      />
    </Popover>
  )
}
