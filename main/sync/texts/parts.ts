import type { CloudTexts } from '../../novel/index.ts'
import type { Env, LocalDatabase } from '../../runtime/index.ts'
import type { AccountFenceCoordinator } from '../cloud/dataset.ts'
import type { PulledNews } from '../rows/news.ts'
import type { CloudSyncSession } from '../session/session.ts'

/** What every step of a cycle works with. */
export interface TextSync {
  db: LocalDatabase
  documents: CloudTexts
  session: CloudSyncSession
  fence: AccountFenceCoordinator
  deviceId: string
  news: PulledNews
  /** Several chapters travel at once, but each is written down in its turn: whoever types waits for one of them at most. */
  inTurn: <T>(work: () => Promise<T>) => Promise<T>
  env: Env
}
