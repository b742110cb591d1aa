import type { Language } from '../../../shared/text/index.ts'
import type { ReadUnit } from './material.ts'

/** From the middle of a passage: at its edges stand headings, mottoes and licences, often in other languages. */
const SAMPLE = 2000

/** A novel in Chinese has none of the one, one in English none of the other; a name may bring a few. */
const FEW = 0.05

/** In which language a book is written, whatever that of the report on it; undefined where its letters belong to none of them. */
export function bookLanguage(material: readonly ReadUnit[]): Language | undefined {
  const text = material
    .flatMap(({ passages }) => passages)
    .map((passage) => {
      const start = Math.max(0, (passage.length - SAMPLE) / 2)
      return passage.slice(start, start + SAMPLE)
    })
    .join('')
    .normalize('NFC')
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  const kana = count(/[\p{Script=Hiragana}\p{Script=Katakana}]/gu)
  const eastAsian = kana + count(/\p{Script=Han}/gu)
  const latin = count(/\p{Script=Latin}/gu)
  const vietnamese = count(/[ăđơư\u1EA0-\u1EF9]/giu)
  const candidates: [Language, number][] = [
    [kana > eastAsian * FEW ? 'ja-JP' : 'zh-CN', eastAsian],
    ['ko-KR', count(/\p{Script=Hangul}/gu)],
    ['th-TH', count(/\p{Script=Thai}/gu)],
    [vietnamese > latin * FEW ? 'vi-VN' : 'en-US', latin],
  ]
  const [language, letters] = candidates.reduce((most, next) => (next[1] > most[1] ? next : most))
  return letters > count(/\p{L}/gu) / 2 ? language : undefined
}
