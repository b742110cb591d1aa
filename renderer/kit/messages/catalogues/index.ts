import type { Language } from '../../../../shared/text/index.ts'
import type { Catalogue } from '../message.ts'
import { jaComponentMessages } from './ja-jp.ts'
import { koComponentMessages } from './ko-kr.ts'
import { thComponentMessages } from './th-th.ts'
import { viComponentMessages } from './vi-vn.ts'
import { zhComponentMessages } from './zh-cn.ts'

/** The kit's texts in every language but English, which every lookup ends with. */
export const componentMessages: Record<Exclude<Language, 'en-US'>, Catalogue> = {
  'zh-CN': zhComponentMessages,
  'ja-JP': jaComponentMessages,
  'ko-KR': koComponentMessages,
  'vi-VN': viComponentMessages,
  'th-TH': thComponentMessages,
}
