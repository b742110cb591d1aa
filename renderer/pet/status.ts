/*
 * Boils runs and notifications down to the one thing the pet should show. Each run and each
 * notification is first given a kind or left out; listPetEvents gives the kinds an action, a
 * priority and a key. derivePetStatus then skips the dismissed keys and keeps the strongest event,
 * or says idle. Nothing is remembered here: the caller owns the set of dismissed keys and has to
 * build it from the same eventKey values.
 */
import type { AssistantRunSummary } from '../../shared/assistant/records.ts'
import type { DisplayedNotification } from '../../shared/notifications/requests.ts'

export type PetAction = 'idle' | 'working' | 'attention' | 'completed'
export type PetTarget = { kind: 'session'; sessionId: string } | { kind: 'notification'; id: string }

export type PetRun = Pick<
  AssistantRunSummary,
  | 'runId'
  | 'sessionId'
  | 'status'
  | 'unseen'
  | 'networkWaiting'
  | 'helpers'
  | 'lastEventSequence'
  | 'updatedAt'
>
type PetNotification = Pick<
  DisplayedNotification,
  'id' | 'kind' | 'attention' | 'readAt' | 'outcome' | 'occurredAt' | 'revision'
>

interface PetEvent {
  kind: 'waiting' | 'error' | 'completed' | 'network' | 'working' | 'notification'
  action: PetAction
  priority: number
  updatedAt: number
  target: PetTarget
  /** The same for as long as there is nothing new to say. */
  eventKey: string
  completedRun?: PetRun
}

export type PetStatus = (
  | PetEvent
  | (Omit<PetEvent, 'kind' | 'target'> & { kind: 'idle'; target?: undefined })
) & {
  /** How many runs go on, or wait for the author. */
  runningCount: number
}

/**
 * Network and working share a rank, so between two such runs the one updated later is shown.
 */
const PRIORITIES: Record<PetEvent['kind'], number> = {
  waiting: 100,
  error: 90,
  completed: 80,
  notification: 70,
  network: 60,
  working: 60,
}
/**
 * A kind that is absent here calls for attention.
 */
const ACTIONS: Partial<Record<PetEvent['kind'], PetAction>> = { completed: 'completed', working: 'working' }

function kindOfRun({ status, unseen, networkWaiting, helpers }: PetRun): PetEvent['kind'] | undefined {
  if (status === 'waiting_user') return 'waiting'
  if (status === 'running') return networkWaiting ? 'network' : 'working'
  // A run that has itself ended still counts while its helpers are at work, so this comes before
  // the checks for seen and cancelled.
  if (helpers) return helpers === 'asking' ? 'waiting' : 'working'
  if (!unseen || status === 'cancelled') return undefined
  return status === 'completed' ? status : 'error'
}

const FAILED = new Set(['error', 'review_failed', 'interrupted'])
const DONE = new Set(['completed', 'clean', 'downloaded', 'upgraded'])

function kindOfNotification(notification: PetNotification): PetEvent['kind'] | undefined {
  const { kind, attention, readAt, outcome } = notification
  // What the assistant does the runs tell.
  if (kind === 'assistant' || attention === 'silent') return undefined
  // Stands before the check of readAt, because reading a request for action does not settle it.
  if (attention === 'action') return 'waiting'
  if (readAt !== null) return undefined
  if (FAILED.has(outcome)) return 'error'
  return DONE.has(outcome) ? 'completed' : 'notification'
}

/** All that could be told, runs first. */
export function listPetEvents(
  runs: readonly PetRun[],
  notifications: readonly PetNotification[],
): readonly PetEvent[] {
  const event = (
    kind: PetEvent['kind'],
    told: Pick<PetEvent, 'updatedAt' | 'target' | 'eventKey'>,
  ): PetEvent => ({
    kind,
    action: ACTIONS[kind] ?? 'attention',
    priority: PRIORITIES[kind],
    ...told,
  })
  return [
    ...runs.flatMap((run) => {
      const kind = kindOfRun(run)
      if (!kind) return []
      const { runId, sessionId, updatedAt } = run
      // The key leaves out updatedAt, so a dismissed question stays dismissed while its run is
      // merely updated. A notification's key carries the revision instead, and a new revision is
      // told again.
      const told = {
        updatedAt,
        target: { kind: 'session', sessionId },
        eventKey: `${runId}:${kind}`,
      } as const
      return [{ ...event(kind, told), ...(kind === 'completed' && { completedRun: run }) }]
    }),
    ...notifications.flatMap((notification) => {
      const kind = kindOfNotification(notification)
      if (!kind) return []
      const { id, revision, occurredAt: updatedAt } = notification
      return [event(kind, { updatedAt, target: { kind: 'notification', id }, eventKey: `${id}:${revision}` })]
    }),
  ]
}

/** The most urgent of what could be told, and of that the latest. */
export function derivePetStatus(
  runs: readonly PetRun[],
  notifications: readonly PetNotification[],
  dismissed: ReadonlySet<string> = new Set(),
): PetStatus {
  // Counted from the runs themselves, so dismissing an event does not lower the number.
  const runningCount = runs.filter(({ status }) => status === 'running' || status === 'waiting_user').length
  let best: PetEvent | undefined
  for (const event of listPetEvents(runs, notifications)) {
    if (dismissed.has(event.eventKey)) continue
    // Time decides only between equal priorities: an error against a completed run gives 90 - 80 =
    // 10 and wins however old it is. On a full tie the lead is 0 and the earlier in the list
    // stays, which puts runs before notifications.
    const lead = best ? event.priority - best.priority || event.updatedAt - best.updatedAt : 1
    if (lead > 0) best = event
  }
  return best
    ? { ...best, runningCount }
    : { kind: 'idle', action: 'idle', priority: 0, updatedAt: 0, eventKey: 'idle', runningCount }
}
