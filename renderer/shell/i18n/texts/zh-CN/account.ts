/**
 * Chinese texts for cloud storage and failed picture uploads; {percent} needs no sign of its own.
 */
export const account = {
  'account.storage': '云端空间',
  'account.storageRemaining': '还剩 {size}',
  'account.storageUsedPercent': '已用 {percent}%',
  'account.storageWarn': '云端空间快用完了。',
  'account.storageFull': '云端空间已用完。',
  'account.uploadFailed': '{count} 张图片没有上传',
  'account.retry': '重试',
}
