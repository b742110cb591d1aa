export const LANGUAGES = ['zh-CN', 'en-US', 'ja-JP', 'ko-KR', 'vi-VN', 'th-TH'] as const
export type Language = (typeof LANGUAGES)[number]

const STORAGE_KEY = 'quillVane_language'
const PREFIXES: readonly [string, Language][] = [
  ['zh', 'zh-CN'],
  ['ja', 'ja-JP'],
  ['ko', 'ko-KR'],
  ['vi', 'vi-VN'],
  ['th', 'th-TH'],
]

const isLanguage = (value: unknown): value is Language => (LANGUAGES as readonly unknown[]).includes(value)

/** The system's language as one of ours; every kind of Chinese counts as Simplified. */
export function detectSystemLanguage(): Language {
  const wanted = [navigator.language, ...(navigator.languages ?? [])].find(Boolean)?.toLowerCase() ?? ''
  return PREFIXES.find(([prefix]) => wanted.startsWith(prefix))?.[1] ?? 'en-US'
}

/** The author's language. The first start fixes the detected one as their choice. */
export function getLanguage(): Language {
  const stored = readStored()
  if (isLanguage(stored)) return stored
  const detected = detectSystemLanguage()
  try {
    localStorage.setItem(STORAGE_KEY, detected)
  } catch {
    // Detected anew at the next start.
  }
  return detected
}

export function storeLanguage(language: Language): void {
  localStorage.setItem(STORAGE_KEY, language)
}

function readStored(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY)
  } catch {
    return null
  }
}

/** The language in which content is generated and seeded: the shipped content exists in two. */
export function toContentLocale(language: Language): 'zh-CN' | 'en-US' {
  return language === 'zh-CN' ? 'zh-CN' : 'en-US'
}
