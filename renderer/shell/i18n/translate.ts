import { loadChineseFaces, loadJapaneseFaces, loadKoreanFaces } from '../../kit/index.ts'
import type assistantTexts from './assistant-texts/zh-CN/index.ts'
import { getLanguage, type Language, storeLanguage } from './languages.ts'
import chinese from './texts/zh-CN/index.ts'

export type MessageKey = keyof typeof chinese | keyof typeof assistantTexts
export type MessageValues = Record<string, string | number>
type Catalogue = Partial<Record<string, string>>

/** Chinese is at hand from the start, because every lookup ends there; the others are fetched when chosen. */
const catalogues: Partial<Record<Language, Catalogue>> = { 'zh-CN': chinese }
const load: Record<Exclude<Language, 'zh-CN'>, () => Promise<{ default: Catalogue }>> = {
  'en-US': () => import('./texts/en-US/index.ts'),
  'ja-JP': () => loadJapaneseFaces().then(() => import('./texts/ja-JP/index.ts')),
  'ko-KR': () => loadKoreanFaces().then(() => import('./texts/ko-KR/index.ts')),
  'vi-VN': () => import('./texts/vi-VN/index.ts'),
  'th-TH': () => import('./texts/th-TH/index.ts'),
}

/** What only the assistant's pages say, and most of a page's life may pass without them. */
const loadAssistant: Record<Language, () => Promise<{ default: Catalogue }>> = {
  'zh-CN': () => import('./assistant-texts/zh-CN/index.ts'),
  'en-US': () => import('./assistant-texts/en-US/index.ts'),
  'ja-JP': () => import('./assistant-texts/ja-JP/index.ts'),
  'ko-KR': () => import('./assistant-texts/ko-KR/index.ts'),
  'vi-VN': () => import('./assistant-texts/vi-VN/index.ts'),
  'th-TH': () => import('./assistant-texts/th-TH/index.ts'),
}
const assistantCatalogues: Partial<Record<Language, Catalogue>> = {}
let speaksAssistant = false

/** Must have resolved before the first text of that language is drawn. */
export async function loadLanguage(language: Language): Promise<void> {
  if (language === 'zh-CN') await loadChineseFaces()
  else catalogues[language] ??= (await load[language]()).default
  if (speaksAssistant) assistantCatalogues[language] ??= (await loadAssistant[language]()).default
}

/** Must have resolved before the first text of the assistant's is drawn; from then on they come with each language. */
export async function loadAssistantTexts(): Promise<void> {
  speaksAssistant = true
  await loadLanguage(getPageLanguage())
}

let spoken: Language | undefined

/** What this page speaks. Another window may choose otherwise; its texts are not here then. */
export const getPageLanguage = (): Language => (spoken ??= getLanguage())

/** Remembers the choice and tells the page, once the texts are there. */
export async function setLanguage(language: Language): Promise<void> {
  await loadLanguage(language)
  storeLanguage(language)
  spoken = language
  window.dispatchEvent(new Event('language-change'))
}

/** The text for `key`, else its Chinese text, else the key itself. Also for keys that arrive at run time. */
export function translate(
  key: string,
  values?: MessageValues,
  language: Language = getPageLanguage(),
): string {
  const template =
    catalogues[language]?.[key] || assistantCatalogues[language]?.[key] || (chinese as Catalogue)[key] || key
  return interpolate(template, values, language)
}

/** How many there are, "1,600", and not which one it is, as in "Chapter 1600". */
const AMOUNTS: ReadonlySet<string> = new Set(['count', 'total'])

/**
 * Fills "{name}" with its value, and "{name|chapter|chapters}" with the word that goes with that number. A name without a
 * value stays as written.
 */
export function interpolate(
  template: string,
  values?: MessageValues,
  language: Language = getPageLanguage(),
): string {
  if (!values) return template
  return template.replace(
    /\{(\w+)(?:\|([^|{}]*)\|([^|{}]*))?\}/g,
    (written, name: string, one?: string, more?: string) => {
      if (!Object.hasOwn(values, name)) return written
      const value = values[name]
      if (one === undefined || more === undefined)
        return typeof value === 'number' && AMOUNTS.has(name) ? value.toLocaleString(language) : String(value)
      // A number that was written out, such as "2,154" or "4.5K", is never one.
      return new Intl.PluralRules(language).select(Number(value)) === 'one' ? one : more
    },
  )
}
