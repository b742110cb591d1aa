/*
 * Supplies the Vietnamese texts for cloud storage and failed picture uploads, keyed as in zh-CN.
 */
import type { account as source } from '../zh-CN/account.ts'

/**
 * Vietnamese nouns do not change with number, so "{count} ảnh" serves 1 and 5 alike.
 */
export const account = {
  'account.storage': 'Dung lượng đám mây',
  'account.storageRemaining': 'Còn {size}',
  'account.storageUsedPercent': 'Đã dùng {percent}%',
  'account.storageWarn': 'Dung lượng đám mây sắp hết.',
  'account.storageFull': 'Dung lượng đám mây đã hết.',
  'account.uploadFailed': '{count} ảnh chưa tải lên được',
  'account.retry': 'Thử lại',
} satisfies Record<keyof typeof source, string>
