import { createGrpcTransport } from '@connectrpc/connect-node'
import type { TestCloud } from '../../backend/test-cloud.ts'
import { type Connection, LocalDatabase } from '../runtime/index.ts'
import { isUnauthenticated } from '../shell/index.ts'
import { runMetadataCycle } from './rows/cycle.ts'
import { PulledNews } from './rows/news.ts'
import { CloudSyncSession } from './session/session.ts'

/** An account's data on one computer, and cloud sync at a test's word. */
export class SyncedComputer {
  readonly db = new LocalDatabase(':memory:')
  readonly session: CloudSyncSession
  readonly news = new PulledNews(this.db)

  constructor({ userId, accessToken, backend }: TestCloud) {
    this.session = new CloudSyncSession({
      userId,
      transport: createGrpcTransport({ baseUrl: backend.addresses.LARKSPINDLE_SYNC_GRPC_URL }),
      auth: {
        getCurrentUserId: () => userId,
        getAccessToken: () => accessToken,
        refresh: async () => false,
        isUnauthenticated,
      },
    })
  }

  /** What the author or a page does. */
  do<T>(task: (connection: Connection) => T): Promise<T> {
    return this.db.writeTransaction(task)
  }

  syncRows(): Promise<void> {
    return runMetadataCycle(this.session, { db: this.db, news: this.news })
  }

  all(sql: string, ...values: unknown[]): unknown[] {
    return this.db.read((connection) => connection.prepare(sql).all(...values))
  }
}
