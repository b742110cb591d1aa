import type { Language } from './languages.ts'

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

const DECIMAL_POINTS: Record<Language, '.' | ','> = {
  'zh-CN': '.',
  'en-US': '.',
  'ja-JP': '.',
  'ko-KR': '.',
  'vi-VN': ',',
  'th-TH': '.',
}

/** The nearest readable size: whole up to kilobytes, with one decimal above. */
export function formatBytes(bytes: number, lang: Language): string {
  let size = Number.isFinite(bytes) ? Math.max(bytes, 0) : 0
  let unit = 0
  while (size >= 1024 && unit < UNITS.length - 1) {
    size /= 1024
    unit += 1
  }
  if (unit < 2) return `${Math.round(size)} ${UNITS[unit]}`
  // Not through the platform's formatters: the first of them holds up the page for 25 ms.
  return `${size.toFixed(1).replace('.', DECIMAL_POINTS[lang])} ${UNITS[unit]}`
}
