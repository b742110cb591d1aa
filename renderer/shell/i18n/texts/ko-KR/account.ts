/*
 * Korean texts for cloud storage use and failed picture uploads.
 */
import type { account as source } from '../zh-CN/account.ts'

/**
 * The percent sign belongs to the text, so 80 gives 80% 사용.
 */
export const account = {
  'account.storage': '클라우드 용량',
  'account.storageRemaining': '{size} 남음',
  'account.storageUsedPercent': '{percent}% 사용',
  'account.storageWarn': '클라우드 용량이 거의 찼습니다.',
  'account.storageFull': '클라우드 용량이 가득 찼습니다.',
  'account.uploadFailed': '업로드하지 못한 이미지 {count}개',
  'account.retry': '다시 시도',
} satisfies Record<keyof typeof source, string>
