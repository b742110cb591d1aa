import { type ReactNode, useLayoutEffect } from 'react'
import { UiEnvironment } from '../kit/index.ts'
import { translate } from './i18n/translate.ts'
import { useTranslation } from './i18n/use-translation.ts'

/** Gives the kit the author's language, and the document too: it chooses faces, quotes and glyph forms. */
export function SharedUiProvider({ children }: { children: ReactNode }) {
  const { lang } = useTranslation()
  // Before the first picture, or its words would change their face right after.
  useLayoutEffect(() => {
    document.documentElement.lang = lang
  }, [lang])
  return (
    <UiEnvironment locale={lang} translate={(key, values) => translate(key, values, lang)}>
      {children}
    </UiEnvironment>
  )
}
