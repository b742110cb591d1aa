import { useEffect, useRef, useState } from 'react'
import type { CloudSyncFacts, SyncFailure, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { useAuthStore } from '../account/auth-store.ts'
import { useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { useSyncHealthStore } from './sync-health-store.ts'

export type NudgeStage =
  | 'idle'
  | 'enabling'
  | 'syncing'
  | 'retrying'
  | 'needs-attention'
  | 'enabled'
  | 'vault-mismatch'

/** What an author has begun here; another account has begun nothing. */
interface NudgeAction {
  owner: string
  stage: 'enabling' | 'syncing' | 'needs-attention'
}

export interface CloudSyncNudge {
  isVisible: boolean
  stage: NudgeStage
  /** What keeps sync from going on, once it is on. */
  failure: SyncFailure['reason'] | undefined
  facts: CloudSyncFacts | undefined
  enable: () => Promise<void>
  dismiss: () => void
}

/** What was changed on two computers keeps nothing else back. */
const isStopping = ({ retrying, reason }: SyncFailure) => !retrying && reason !== 'conflict'

export function cloudSyncNudgeStage(
  action: NudgeAction | undefined,
  owner: string | undefined,
  isEnabled: boolean,
  snapshot: SyncHealthSnapshot | null,
): NudgeStage {
  if (!owner || action?.owner !== owner) return 'idle'
  if (action.stage !== 'syncing') return action.stage
  if (!isEnabled) return 'idle'
  if (snapshot?.state === 'different-account') return 'vault-mismatch'
  // It is only just being told who the data belongs to.
  if (snapshot?.ownerUserId !== owner) return 'syncing'
  if (snapshot.failures.some(isStopping) || !snapshot.syncActive) return 'needs-attention'
  if (snapshot.state === 'attention') return 'enabled'
  if (snapshot.state === 'checked') return 'enabled'
  return snapshot.failures.length > 0 ? 'retrying' : 'syncing'
}

/** Asks an author to switch cloud sync on, and follows them until it runs. */
export function useCloudSyncNudge(): CloudSyncNudge {
  const owner = useAuthStore((state) => state.user?.id)
  const { preferences, loaded, patch } = useAppPreferencesStore()
  const { cloudSyncEnabled: isEnabled, cloudSyncNudgeDismissedAt: dismissedAt } = preferences
  const snapshot = useSyncHealthStore((state) => (state.error ? null : state.snapshot))
  const { value: facts } = useRead(`cloudSyncNudge:${owner ?? ''}`, quillVane.getCloudSyncNudgeFacts, {
    shows: ['novels'],
  })
  const [action, setAction] = useState<NudgeAction>()
  const latest = useRef(0)

  async function enable(): Promise<void> {
    if (!owner) return
    const own = ++latest.current
    setAction({ owner, stage: 'enabling' })
    const isOn = isEnabled
      ? await useSyncHealthStore
          .getState()
          .retry()
          .then(() => true)
      : await patch({ cloudSyncEnabled: true })
    if (own !== latest.current || useAuthStore.getState().user?.id !== owner) return
    setAction({ owner, stage: isOn ? 'syncing' : 'needs-attention' })
  }

  const stage = cloudSyncNudgeStage(action, owner, isEnabled, snapshot)
  const isFollowed = stage !== 'idle'
  useEffect(() => {
    useSyncHealthStore.setState({ isToldOnPage: isFollowed })
    return () => useSyncHealthStore.setState({ isToldOnPage: false })
  }, [isFollowed])
  const hasNovels = facts !== undefined && (facts.liveProjectCount > 0 || (facts.cloudProjectCount ?? 0) > 0)
  // Where there is nothing on the shelf, the offer is the only way to the novels.
  const isWanted = dismissedAt === null || facts?.liveProjectCount === 0
  const isInvited = owner !== undefined && loaded && !isEnabled && hasNovels && isWanted
  return {
    isVisible: owner !== undefined && (isFollowed || isInvited),
    stage,
    failure: (snapshot?.failures.find(isStopping) ?? snapshot?.failures[0])?.reason,
    facts,
    enable,
    dismiss: () => void patch({ cloudSyncNudgeDismissedAt: Date.now() }),
  }
}
