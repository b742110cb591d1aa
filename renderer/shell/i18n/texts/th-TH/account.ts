/*
 * Supplies the Thai texts for cloud storage and failed picture uploads, keyed as in zh-CN.
 */
import type { account as source } from '../zh-CN/account.ts'

/**
 * The text brings its own % sign, so {percent} takes a bare number: 80 reads as "ใช้ไป 80%".
 */
export const account = {
  'account.storage': 'พื้นที่บนคลาวด์',
  'account.storageRemaining': 'เหลือ {size}',
  'account.storageUsedPercent': 'ใช้ไป {percent}%',
  'account.storageWarn': 'พื้นที่บนคลาวด์ใกล้เต็มแล้ว',
  'account.storageFull': 'พื้นที่บนคลาวด์เต็มแล้ว',
  'account.uploadFailed': 'อัปโหลดรูปไม่สำเร็จ {count} รูป',
  'account.retry': 'ลองอีกครั้ง',
} satisfies Record<keyof typeof source, string>
