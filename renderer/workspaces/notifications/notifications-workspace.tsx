/*
 * Shows the notifications page by page, with the chosen one beside the list. Paging goes by
 * cursors: the stack of them is the state, its length is the page number, and its last entry is
 * where the current page begins. The choice is not kept here but in the `notification` search
 * parameter, so choosing, closing and turning a page all go through navigation.
 */
import { useNavigate, useSearch } from '@tanstack/react-router'
import { useState } from 'react'
import type { NotificationCursor } from '../../../shared/notifications/requests.ts'
import { Button, List } from '../../kit/index.ts'
import {
  cn,
  ErrorState,
  NotificationRow,
  PageFrame,
  useNotificationPage,
  useTranslation,
  WorkspacePagination,
} from '../../shell/index.ts'
import { NotificationDetail } from './notification-detail.tsx'

const PAGE_LENGTH = 20

/** Everything the program has told its author lately; the chosen one stands beside the list. */
export function NotificationsWorkspace() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { notification: selectedId } = useSearch({ from: '/notifications' })
  // Where each page begins, so that every page before this one can be reached again.
  const [cursors, setCursors] = useState<(NotificationCursor | null)[]>([null])
  const { page, loading, error, refresh, mutate } = useNotificationPage(PAGE_LENGTH, cursors.at(-1))
  // Without an id the search is emptied, which closes the detail.
  const select = (notification?: string) =>
    void navigate({ to: '/notifications', search: notification === undefined ? {} : { notification } })

  // With the cursors [null, a, b] page 3 is open. Going to page 1 cuts them to [null], and going
  // to page 4 appends the nextCursor of page 3. A page further on can't be reached directly, since
  // its cursor is known only once the page before it has been read; the pagination therefore
  // counts at most one page beyond the current one.
  const goToPage = (number: number) => {
    if (number <= cursors.length) setCursors(cursors.slice(0, number))
    else if (page?.nextCursor) setCursors([...cursors, page.nextCursor])
    // The chosen notification belongs to the page that is being left.
    select()
  }
  // False while nothing is loaded as well, which is why the check below also asks for `page`: a
  // page still on its way must not throw the author back to the first. That check sets state
  // during rendering, which makes React render again at once, and it can't loop because a single
  // cursor is left afterwards.
  const hasItems = Boolean(page?.items.length)
  // All of them were cleared, or have come up again on an earlier page.
  if (page && !hasItems && cursors.length > 1) setCursors([null])
  return (
    <PageFrame
      title={t('notifications.title')}
      actions={
        hasItems && (
          <>
            <Button
              variant="ghost"
              label={t('notifications.readAll')}
              isDisabled={page?.unreadCount === 0}
              clickAction={async () => {
                await mutate('read')
              }}
            />
            <Button
              variant="ghost"
              label={t('notifications.clearAll')}
              className="-me-3"
              clickAction={async () => {
                // Only a truthy answer leads back to the first page, which closes an open detail
                // too. Otherwise the author stays on the page they were on.
                if (await mutate('clear')) goToPage(1)
              }}
            />
          </>
        )
      }
    >
      {error && (
        <ErrorState
          action={
            // What the author started is there to be started again.
            error === 'notifications.loadFailed' && (
              <Button size="sm" label={t('notifications.retry')} onClick={() => void refresh()} />
            )
          }
        >
          {t(error)}
        </ErrorState>
      )}
      {!hasItems && !error && (
        <p className="text-(--color-text-secondary)">
          {t(loading ? 'notifications.loading' : 'notifications.empty')}
        </p>
      )}
      <div className={cn('grid gap-8', selectedId && '@min-[760px]:grid-cols-[minmax(0,1fr)_minmax(0,1fr)]')}>
        {page && hasItems && (
          <div aria-busy={loading} className={cn(selectedId && '@max-[760px]:hidden')}>
            <List aria-label={t('notifications.title')} className="-mx-2">
              {page.items.map((item) => (
                <NotificationRow
                  key={item.id}
                  item={item}
                  selected={item.id === selectedId}
                  onSelect={({ id }) => select(id)}
                />
              ))}
            </List>
            {(cursors.length > 1 || page.nextCursor) && (
              <WorkspacePagination
                page={cursors.length}
                totalPages={cursors.length + (page.nextCursor ? 1 : 0)}
                busy={loading}
                onPageChange={goToPage}
              />
            )}
          </div>
        )}
        {selectedId && <NotificationDetail key={selectedId} id={selectedId} onClose={() => select()} />}
      </div>
    </PageFrame>
  )
}
