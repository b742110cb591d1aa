import type { Env, LocalDatabase } from '../../runtime/index.ts'
import type { AccountFenceCoordinator } from '../cloud/dataset.ts'
import type { CloudSyncSession } from '../session/session.ts'
import type { PulledNews } from './news.ts'

/** What every step of a cycle works with. */
export interface RowSync {
  db: LocalDatabase
  session: CloudSyncSession
  fence: AccountFenceCoordinator
  deviceId: string
  news: PulledNews
  onPulled?: (() => void) | undefined
  /** What lives here stays, whoever has deleted it elsewhere. */
  takesNothingAway?: boolean
  env: Env
}
