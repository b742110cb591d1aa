/*
 * English texts for cloud storage use and failed picture uploads.
 */
import type { account as source } from '../zh-CN/account.ts'

/**
 * English needs a plural, so uploadFailed offers both forms after {count|: 1 calls for "picture",
 * 3 for "pictures".
 */
export const account = {
  'account.storage': 'Cloud storage',
  'account.storageRemaining': '{size} left',
  'account.storageUsedPercent': '{percent}% used',
  'account.storageWarn': 'Cloud storage is almost full.',
  'account.storageFull': 'Cloud storage is full.',
  'account.uploadFailed': '{count} {count|picture|pictures} could not be uploaded',
  'account.retry': 'Retry',
} satisfies Record<keyof typeof source, string>
