/*
 * Words cloud storage and failed picture uploads in Japanese. The percent sign belongs to the
 * text: 80 gives 80%使用中.
 */
import type { account as source } from '../zh-CN/account.ts'

export const account = {
  'account.storage': 'クラウドの容量',
  'account.storageRemaining': '残り{size}',
  'account.storageUsedPercent': '{percent}%使用中',
  'account.storageWarn': 'クラウドの空き容量が残りわずかです。',
  'account.storageFull': 'クラウドの容量がいっぱいです。',
  'account.uploadFailed': '画像{count}枚をアップロードできませんでした',
  'account.retry': '再試行',
} satisfies Record<keyof typeof source, string>
