import type { ProjectLanguage } from '../../../shared/novel/index.ts'

/** What a volume is called that nobody has named, and which stands before all others. */
export const FIRST_VOLUME_TITLES: Record<ProjectLanguage, string> = {
  'zh-CN': '第一卷',
  'en-US': 'Volume One',
  'ja-JP': '第1巻',
  'ko-KR': '1권',
  'vi-VN': 'Quyển 1',
  'th-TH': 'เล่มที่ 1',
}
