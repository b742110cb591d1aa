import { type Env, giveWay, systemEnv } from '../../runtime/index.ts'
import { WORK_BYTES, WORK_ENTITIES, WORK_MS } from './limits.ts'

/** How much one stretch of work may still do. What it leaves undone waits on the disk for the next one. */
export interface SyncWorkBudget {
  canStart(): boolean
  account(count?: number, bytes?: number): void
  /** Lets the rest of the program have its turn, and whoever types. */
  yield(): Promise<void>
}

export function createSyncWorkBudget(
  { milliseconds = WORK_MS, entities = WORK_ENTITIES, bytes = WORK_BYTES } = {},
  env: Pick<Env, 'monotonic'> = systemEnv,
): SyncWorkBudget {
  const end = env.monotonic() + milliseconds
  let entitiesLeft = entities
  let bytesLeft = bytes
  return {
    canStart: () => env.monotonic() < end && entitiesLeft > 0 && bytesLeft > 0,
    account(count = 1, size = 0) {
      entitiesLeft -= count
      bytesLeft -= size
    },
    yield: giveWay,
  }
}
