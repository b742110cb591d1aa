import { useCallback, useState } from 'react'
import type { NotificationCursor, NotificationPage } from '../../../shared/notifications/requests.ts'
import { useIsMounted } from '../data/use-is-mounted.ts'
import { type ChangeSignal, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'

/** For whoever reads notifications. */
export const NOTIFICATION_CHANGES: readonly ChangeSignal[] = [
  (listener) => quillVane.onNotificationsChanged(listener),
]

interface Notifications {
  /** The last answer, also while another page or a newer answer is on its way. */
  page: NotificationPage | undefined
  loading: boolean
  /** What did not work. */
  error: 'notifications.loadFailed' | 'common.actionFailed' | undefined
  refresh: () => Promise<void>
  /** Without `ids` it means every notification. Answers whether that worked and somebody still looks. */
  mutate: (action: 'read' | 'clear', ids?: string[]) => Promise<boolean>
}

export function useNotificationPage(limit: number, cursor: NotificationCursor | null = null): Notifications {
  const key = `notifications:${limit}:${cursor ? `${cursor.occurredAt}:${cursor.id}` : ''}`
  const read = useRead(key, () => quillVane.listNotifications({ limit, cursor }), {
    refetchOn: NOTIFICATION_CHANGES,
  })
  const page = useLastValue(read.value)
  const [hasFailed, setHasFailed] = useState(false)
  const isMounted = useIsMounted()

  const { refresh: readAgain } = read
  const refresh = useCallback(() => {
    setHasFailed(false)
    return readAgain()
  }, [readAgain])

  const mutate = useCallback(
    async (action: 'read' | 'clear', ids?: string[]) => {
      try {
        await quillVane.updateNotifications({ action, ids })
      } catch {
        if (isMounted.current) setHasFailed(true)
        return false
      }
      // The main process tells of the change within a second; whoever made it sees it at once.
      if (isMounted.current) void refresh()
      return isMounted.current
    },
    [refresh, isMounted],
  )
  return {
    page,
    loading: read.isLoading || (!page && !read.error),
    error: hasFailed
      ? 'common.actionFailed'
      : read.error !== undefined
        ? 'notifications.loadFailed'
        : undefined,
    refresh,
    mutate,
  }
}

function useLastValue<Value>(value: Value | undefined): Value | undefined {
  const [last, setLast] = useState(value)
  if (value !== undefined && value !== last) setLast(value)
  return value ?? last
}
