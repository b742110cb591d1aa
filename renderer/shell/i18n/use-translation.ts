/*
 * Connects React components to the page language, so they draw again after setLanguage has loaded
 * the texts and sent its event.
 */
import { useCallback, useSyncExternalStore } from 'react'
import type { Language } from './languages.ts'
import { getPageLanguage, type MessageKey, type MessageValues, setLanguage, translate } from './translate.ts'

export type Translate = (key: MessageKey, values?: MessageValues) => string

function subscribe(listener: () => void): () => void {
  window.addEventListener('language-change', listener)
  return () => window.removeEventListener('language-change', listener)
}

/** Texts in the author's language; `t` changes only when the language does. */
export function useTranslation(): {
  t: Translate
  lang: Language
  setLang: (next: Language) => Promise<void>
} {
  const lang = useSyncExternalStore(subscribe, getPageLanguage)
  // Passing lang on ties each text to the language of this render, and a new t lets memoised
  // children notice the change.
  const t = useCallback<Translate>((key, values) => translate(key, values, lang), [lang])
  return { t, lang, setLang: setLanguage }
}
