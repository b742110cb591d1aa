/*
 * Connects pages to the stored notifications: requests list, show, resolve and update them, while
 * two timers run beside. One timer compares a revision counter and tells all windows when it has
 * moved, so changes made through these requests and those of other writers are announced the same
 * way. The other timer prunes. Both stop through the function given to the shutdown registry.
 */
import { z } from 'zod'
import type {
  NotificationRecord,
  NotificationRequests,
  NotificationUpdate,
} from '../../../shared/notifications/requests.ts'
import { answer, broadcastToAllWindows } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor, runtimeShutdownRegistry } from '../../runtime/index.ts'
import { POLL_INTERVAL_MS, PRUNE_INTERVAL_MS } from './limits.ts'
import {
  findListedNotification,
  getNotification,
  listNotifications,
  pruneNotifications,
  updateNotifications,
} from './read.ts'
import { displayNotifications, isOutdated, isTargetAvailable, resolveNotification } from './targets.ts'

const id = z.string().min(1).max(128)
const idInput = z.strictObject({ id })
const sourceKeyInput = z.strictObject({ sourceKey: z.string().min(1).max(256) })
/**
 * Both shapes are strict, so input with an id and a source key together fits neither.
 */
const detailInput: z.ZodType<NotificationRequests['notificationDetail']['input']> = z.union([
  idInput,
  sourceKeyInput,
])
/**
 * The limit has no range here: listNotifications copes with 0 by still giving one item.
 */
const listInput = z
  .strictObject({
    limit: z.int().optional(),
    cursor: z.strictObject({ occurredAt: z.number(), id }).nullish(),
  })
  .optional()
/**
 * Receipts exist for reading alone. Without ids an update means every notification, while an empty
 * list means none.
 */
const updateInput: z.ZodType<NotificationUpdate> = z.union([
  z.strictObject({
    action: z.literal('read'),
    receipts: z.array(z.strictObject({ id, revision: z.int().positive() })).max(1000),
  }),
  z.strictObject({ action: z.enum(['read', 'clear']), ids: z.array(id).max(1000).optional() }),
])

export function registerNotificationHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('notificationList', listInput, (wanted) =>
    read((db) => {
      const page = listNotifications(db, wanted)
      return { ...page, items: displayNotifications(db, page.items) }
    }),
  )
  answer('notificationDetail', detailInput, (wanted) =>
    read((db) => {
      const found: NotificationRecord | null =
        'id' in wanted ? getNotification(db, wanted.id) : findListedNotification(db, wanted.sourceKey)
      // A missing record becomes an empty list, so nothing comes out and the answer is null.
      const [notification] = displayNotifications(db, found ? [found] : [])
      if (!notification) return null
      const unavailable = !isTargetAvailable(db, notification)
      // A target that is gone is reported as unavailable and never also as outdated.
      return { notification, unavailable, isOutdated: !unavailable && isOutdated(db, notification) }
    }),
  )
  answer('notificationResolve', idInput, ({ id: wanted }) => read((db) => resolveNotification(db, wanted)))
  answer('notificationUpdate', updateInput, (update) => write((db) => updateNotifications(db, update)))
  runtimeShutdownRegistry.registerCycle('notifications', startNotificationCycles(getDatabase))
}

/**
 * Owners write notifications in their own transactions, from wherever they run; a counter that the database
 * moves on with every change is the one thing to watch. Answers what stops the watching.
 */
function startNotificationCycles(getDatabase: DatabaseAccessor): () => void {
  // Starts undefined, so the first look that finds a revision broadcasts once. A failed read
  // leaves it as it was, and the next look catches up.
  let seen: unknown
  const look = () => {
    try {
      const revision = getDatabase().read((connection) =>
        connection.prepare('SELECT revision FROM notification_revision').pluck().get(),
      )
      if (revision === seen) return
      seen = revision
      broadcastToAllWindows('notificationChanged')
    } catch {
      // The database is closing, or the next look succeeds.
    }
  }
  const prune = () => {
    try {
      // Two failures are caught apart: getDatabase may throw at once, and the queued write may
      // reject later.
      getDatabase()
        .enqueueWrite((connection) => pruneNotifications(connection), 'streamed')
        .catch(() => {})
    } catch {
      // As above.
    }
  }
  // The interval first fires after a full period, so one pruning runs at the start.
  prune()
  const timers = [setInterval(look, POLL_INTERVAL_MS), setInterval(prune, PRUNE_INTERVAL_MS)]
  for (const timer of timers) timer.unref()
  return () => timers.forEach((timer) => clearInterval(timer))
}
