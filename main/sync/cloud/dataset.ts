import {
  type Connection,
  type Env,
  type LocalDatabase,
  LocalDataWriteError,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { askForCheck } from '../runs/daily-check.ts'
import { type DatasetFence, violatedFence } from './fence.ts'

export type SyncChannel = 'metadata' | 'yjs'

/** The cloud holds another dataset than before. What was known of it here is forgotten; begin again. */
export class DatasetChangedError extends Error {
  override name = 'DatasetChangedError'
  constructor() {
    super('The cloud has begun another dataset.')
  }
}

const NEVER_SEEN: DatasetFence = { datasetIncarnation: '', syncGeneration: 0, gcEpoch: 0 }

export function readAccountSyncState(
  connection: Connection,
  owner: string,
  channel: SyncChannel,
): DatasetFence {
  const state = statement(
    connection,
    `SELECT dataset_incarnation AS datasetIncarnation, sync_generation AS syncGeneration,
       acknowledged_gc_epoch AS gcEpoch
     FROM account_sync_state WHERE owner_user_id = ? AND channel = ?`,
  ).get(owner, channel) as DatasetFence | undefined
  return state ?? NEVER_SEEN
}

/** Also when it was raised in a write. */
export const isDatasetChange = (error: unknown): boolean =>
  error instanceof DatasetChangedError ||
  (error instanceof LocalDataWriteError && error.cause instanceof DatasetChangedError)

/** Runs something from its start again whenever it has found another dataset, while the budget lasts. */
export async function againForAnotherDataset(
  run: () => Promise<void>,
  budget: Pick<SyncWorkBudget, 'canStart'>,
): Promise<void> {
  for (;;) {
    try {
      return await run()
    } catch (error) {
      if (!isDatasetChange(error) || !budget.canStart()) throw error
    }
  }
}

interface FenceParts {
  db: LocalDatabase
  identity: { userId: string; isCurrent(): boolean; assertCurrent(): void }
  channel: SyncChannel
  /** Forgets what this device knew of the cloud's copy, inside the write that takes note of the new one. */
  forget: (connection: Connection, owner: string) => void
  /** Called instead when the same dataset was only cleaned up. */
  noteCleanUp?: (connection: Connection, owner: string, env: Env) => void
  env?: Env
}

/**
 * Every call of a channel goes through here. It carries the dataset that this device goes by, and no answer about another
 * one is ever taken in.
 */
export class AccountFenceCoordinator {
  readonly #parts: FenceParts

  constructor(parts: FenceParts) {
    this.#parts = parts
  }

  async call<Answer extends { fence: DatasetFence }>(
    send: (carried: DatasetFence) => Promise<Answer>,
  ): Promise<Answer> {
    const carried = this.carry()
    let answer: Answer
    try {
      answer = await send(carried)
    } catch (error) {
      const current = violatedFence(error)
      if (current) await this.#follow(carried, current)
      throw error
    }
    await this.#follow(carried, answer.fence)
    return answer
  }

  carry(): DatasetFence {
    const { db, identity, channel } = this.#parts
    return db.read((connection) => readAccountSyncState(connection, identity.userId, channel))
  }

  /** For the write that takes in an answer: another call may have found another dataset meanwhile. */
  assertAt(carried: DatasetFence): void {
    if (!isSameFence(this.carry(), carried)) throw new DatasetChangedError()
  }

  async #follow(carried: DatasetFence, current: DatasetFence): Promise<void> {
    if (isSameFence(carried, current) && isSameFence(this.carry(), current)) return
    if (!current.datasetIncarnation) throw new Error('Missing server dataset identity')
    await this.#parts.db.writeTransaction((connection) => this.#adopt(connection, carried, current))
    throw new DatasetChangedError()
  }

  #adopt(connection: Connection, carried: DatasetFence, current: DatasetFence): void {
    const { identity, channel, forget, noteCleanUp = () => {}, env = systemEnv } = this.#parts
    identity.assertCurrent()
    // Whoever was faster has forgotten the old one already.
    if (!isSameFence(readAccountSyncState(connection, identity.userId, channel), carried)) return
    if (isSameFence({ ...carried, gcEpoch: current.gcEpoch }, current))
      noteCleanUp(connection, identity.userId, env)
    else forget(connection, identity.userId)
    connection
      .prepare('DELETE FROM sync_run_state WHERE owner_user_id = ? AND channel = ?')
      .run(identity.userId, channel)
    askForCheck(connection, identity.userId, channel)
    connection
      .prepare(
        `INSERT OR REPLACE INTO account_sync_state (
           owner_user_id, channel, dataset_incarnation, sync_generation, acknowledged_gc_epoch, handshake_required,
           updated_at
         ) VALUES (?, ?, ?, ?, ?, 0, ?)`,
      )
      .run(
        identity.userId,
        channel,
        current.datasetIncarnation,
        current.syncGeneration,
        current.gcEpoch,
        env.now(),
      )
  }
}

const isSameFence = (one: DatasetFence, other: DatasetFence) =>
  one.datasetIncarnation === other.datasetIncarnation &&
  one.syncGeneration === other.syncGeneration &&
  one.gcEpoch === other.gcEpoch
