/*
 * Answers how much disk space the program takes up, from a walk through its folders that is
 * remembered for a short while and shared by requests that arrive during it.
 */
import type { LocalStorageUsage } from '../../../shared/device/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { type DatabaseAccessor, localDataPaths, systemEnv } from '../../runtime/index.ts'
import { readLocalStorageUsage } from './measure.ts'

const FRESH_MS = 30_000

/** Every account begins with figures of its own. */
export function registerLocalStorageHandlers(getDatabase: DatabaseAccessor): void {
  let known: LocalStorageUsage | undefined
  let measuring: Promise<LocalStorageUsage> | undefined
  answer('appStorageUsage', noInput, () => {
    // Figures measured at 100,000 ms are still given out at 129,999; at 130,000 a new walk begins.
    if (known && systemEnv.now() - known.measuredAt < FRESH_MS) return known
    measuring ??= readLocalStorageUsage(getDatabase(), localDataPaths())
      .then((usage) => (known = usage))
      .finally(() => (measuring = undefined))
    return measuring
  })
}
