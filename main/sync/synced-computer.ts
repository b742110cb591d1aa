import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createGrpcTransport } from '@connectrpc/connect-node'
import type { TestCloud } from '../../backend/test-cloud.ts'
import { documentsOf, Replica } from '../novel/documents/novel-on-disk.ts'
import {
  accountRuntime,
  configureDataProfile,
  type Connection,
  LocalDatabase,
  selectAccountDataPaths,
  systemEnv,
} from '../runtime/index.ts'
import { isUnauthenticated, patchAppPreferences } from '../shell/index.ts'
import { bindVaultOwner } from './outbox/index.ts'
import { runMetadataCycle } from './rows/cycle.ts'
import { PulledNews } from './rows/news.ts'
import { CloudSyncSession } from './session/session.ts'
import { ChapterTextCycle } from './texts/cycle.ts'

export interface SignedInAccount extends Pick<TestCloud, 'userId' | 'accessToken'> {
  backend: Pick<TestCloud['backend'], 'addresses'>
}

/** A place for files beside the databases, which novels take along when they go. Answers how to clear it away. */
export function openDataFolder(userId: string): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'synced-'))
  configureDataProfile(false, folder)
  accountRuntime.select(userId)
  selectAccountDataPaths(userId)
  return () => rmSync(folder, { recursive: true })
}

/** An account's data on one computer, and cloud sync at a test's word. */
export class SyncedComputer {
  readonly db: LocalDatabase
  readonly session: CloudSyncSession
  readonly news: PulledNews
  documents: ReturnType<typeof documentsOf>
  texts: ChapterTextCycle
  #flushed: Buffer | undefined

  constructor({ userId, accessToken, backend }: SignedInAccount, databasePath = ':memory:') {
    this.db = new LocalDatabase(databasePath)
    this.news = new PulledNews(this.db, { ...systemEnv, sleep: () => Promise.resolve() })
    this.documents = documentsOf(this.db)
    this.texts = this.#textCycle()
    this.session = new CloudSyncSession({
      userId,
      transport: createGrpcTransport({ baseUrl: backend.addresses.LARKSPINDLE_SYNC_GRPC_URL }),
      apiUrl: () => backend.addresses.LARKSPINDLE_API_URL,
      auth: {
        getCurrentUserId: () => userId,
        getAccessToken: () => accessToken,
        refresh: async () => false,
        isUnauthenticated,
      },
    })
  }

  /** As after the author has switched sync on: what is deleted here for good goes everywhere. */
  static withSyncOn(account: SignedInAccount, databasePath?: string): SyncedComputer {
    const computer = new SyncedComputer(account, databasePath)
    computer.db.read((connection) => {
      bindVaultOwner(connection, account.userId)
      patchAppPreferences(connection, { cloudSyncEnabled: true })
    })
    return computer
  }

  /** What the author or a page does. */
  do<T>(task: (connection: Connection) => T): Promise<T> {
    return this.db.writeTransaction(task)
  }

  async syncRows(): Promise<void> {
    try {
      await runMetadataCycle(this.session, { db: this.db, news: this.news })
    } finally {
      await this.news.tell()
    }
  }

  #textCycle(): ChapterTextCycle {
    const { db, documents, news } = this
    const openChapterIds = () => this.all('SELECT id FROM chapters').map((row) => (row as { id: string }).id)
    return new ChapterTextCycle({ db, documents, openChapterIds, news })
  }

  syncTexts(): Promise<void> {
    return this.texts.run(this.session)
  }

  /** The next sync asks about the texts of all chapters, as it does once a minute. */
  checkAllTexts(): void {
    this.texts = this.#textCycle()
  }

  /** Syncs, and makes every stream that has come to rest a single update, as after a quiet hour. */
  async compactTexts(): Promise<void> {
    await this.syncTexts()
    this.all(
      'UPDATE chapter_yjs_sync_state SET synced_count_since_snapshot = 1e6, updated_at = 0 RETURNING 1',
    )
    this.checkAllTexts()
    await this.syncTexts()
  }

  /** An editor that opens the chapter as it is now and changes it. */
  async edit(chapterId: string, change: (editor: Replica) => Uint8Array): Promise<void> {
    const token = randomUUID()
    const { live } = await this.documents.acquire(chapterId, { kind: 'operation', token })
    const updateBytes = change(new Replica(live.encodeState()))
    await this.documents.mutateChapter(chapterId, {
      source: 'local',
      clientUpdateId: randomUUID(),
      updateBytes,
    })
    this.documents.release(chapterId, token)
  }

  async read(chapterId: string): Promise<string> {
    return (await this.documents.getLiveBody(chapterId)).plainText
  }

  /** All that is on the disk. */
  copy = (): Buffer => this.db.read((connection) => connection.serialize())

  /** A computer that starts with such a copy. */
  static fromCopy(account: SignedInAccount, copy: Buffer): SyncedComputer {
    const folder = mkdtempSync(join(tmpdir(), 'copied-'))
    const path = join(folder, 'app.sqlite')
    writeFileSync(path, copy)
    const computer = new SyncedComputer(account, path)
    // What is open stays until it is closed.
    rmSync(folder, { recursive: true })
    return computer
  }

  /** Calls back behind every write, and says whether a power cut leaves it, too. */
  onWrite(note: (isFlushed: boolean) => void): void {
    const write = this.db.enqueueWrite.bind(this.db)
    this.db.enqueueWrite = async (task, writeClass) => {
      const result = await write(task, writeClass)
      note(writeClass !== 'streamed')
      return result
    }
  }

  /** From now on it is known what a power cut would leave: everything up to the last write that was flushed. */
  expectPowerCuts(): this {
    this.#flushed = this.copy()
    this.onWrite((isFlushed) => {
      if (isFlushed) this.#flushed = this.copy()
    })
    return this
  }

  /** The computer as it starts again after its power was cut. */
  afterPowerCut(account: SignedInAccount): SyncedComputer {
    this.documents.dispose()
    this.db.close()
    return SyncedComputer.fromCopy(account, this.#flushed!).expectPowerCuts()
  }

  /** What only memory held is gone, as after a crash. */
  restart(): void {
    this.documents.dispose()
    this.documents = documentsOf(this.db)
    this.texts = this.#textCycle()
  }

  all(sql: string, ...values: unknown[]): unknown[] {
    return this.db.read((connection) => connection.prepare(sql).all(...values))
  }
}
