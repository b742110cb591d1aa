import { useEffect } from 'react'
import type { NotificationRecord } from '../../../shared/notifications/requests.ts'
import { quillVane } from '../../shell/index.ts'

/** Says that the author has seen this state of it, once they really look at the window. */
export function useReadReceipt(notification: NotificationRecord | undefined): void {
  const isUnread = notification?.readAt === null && notification.attention !== 'silent'
  const id = isUnread ? notification.id : undefined
  const revision = notification?.revision
  useEffect(() => {
    if (id === undefined || revision === undefined) return
    const acknowledge = () => {
      if (document.visibilityState !== 'visible' || !document.hasFocus()) return
      quillVane.updateNotifications({ action: 'read', receipts: [{ id, revision }] }).catch(() => {
        // It stays unread, and the next look tries again.
      })
    }
    acknowledge()
    window.addEventListener('focus', acknowledge)
    document.addEventListener('visibilitychange', acknowledge)
    return () => {
      window.removeEventListener('focus', acknowledge)
      document.removeEventListener('visibilitychange', acknowledge)
    }
  }, [id, revision])
}
