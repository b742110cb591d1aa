import { isLanguage, type Language, nearestLanguage } from '../../../shared/text/index.ts'

export { type Language, LANGUAGES } from '../../../shared/text/index.ts'

const STORAGE_KEY = 'quillVane_language'

export function detectSystemLanguage(): Language {
  return nearestLanguage([navigator.language, ...(navigator.languages ?? [])].find(Boolean) ?? '')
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
