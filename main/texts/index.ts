// What the main process says to authors, and what it writes into their novels beside their own words. Each language has
// one file; the Chinese one says which texts there are.

import type { Language } from '../../shared/text/index.ts'
import english from './en-US.ts'
import japanese from './ja-JP.ts'
import korean from './ko-KR.ts'
import thai from './th-TH.ts'
import vietnamese from './vi-VN.ts'
import chinese from './zh-CN.ts'

export { fillCopy } from './fill-copy.ts'

export type Texts = typeof chinese

export const TEXTS: Readonly<Record<Language, Texts>> = {
  'zh-CN': chinese,
  'en-US': english,
  'ja-JP': japanese,
  'ko-KR': korean,
  'vi-VN': vietnamese,
  'th-TH': thai,
}
