import type { AccountSummary } from '../../../shared/account/requests.ts'
import { registerAccountCache } from '../../runtime/index.ts'

let usage: AccountSummary | undefined
registerAccountCache(() => (usage = undefined))

/** Keeps what the backend last said about the account's cloud storage, whichever call it said it to. */
export function setAuthoritativeUsage(storageUsedBytes: number, storageLimitBytes: number): void {
  usage = { storageUsedBytes, storageLimitBytes }
}

export function getAuthoritativeUsage(): AccountSummary | undefined {
  return usage
}
