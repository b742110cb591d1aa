/** The languages that the program speaks. */
export const LANGUAGES = ['zh-CN', 'en-US', 'ja-JP', 'ko-KR', 'vi-VN', 'th-TH'] as const
export type Language = (typeof LANGUAGES)[number]

export const isLanguage = (value: unknown): value is Language =>
  (LANGUAGES as readonly unknown[]).includes(value)

/** The one of ours that is nearest to a BCP 47 tag; every kind of Chinese counts as Simplified. */
export function nearestLanguage(tag: string): Language {
  const [spoken = ''] = tag.toLowerCase().split(/[-_]/)
  return LANGUAGES.find((language) => language.split('-')[0] === spoken) ?? 'en-US'
}
