/*
 * Holds the language of a component tree in a React context: the locale, its writing direction,
 * the messages and a translate function built from them. The provider computes that value and the
 * hooks read it back. Without a provider above them, they get English, left to right, with empty
 * catalogues.
 */
import { createContext, useContext, useMemo, type ReactNode } from 'react'
import { componentMessages } from './catalogues/index.ts'
import { getLocaleDirection, getResolve } from './lookup.ts'
import type { Catalogues, Overrides, Translate } from './message.ts'

type Internationalization = {
  locale: string
  direction: 'ltr' | 'rtl'
  messages: Catalogues
  overrides: Overrides | undefined
  translate: Translate
}

/**
 * One shared object, because a new {} for each render would change the memo's dependencies and
 * with them the translate function.
 */
const NO_MESSAGES: Catalogues = {}

export const InternationalizationContext = createContext<Internationalization>({
  locale: 'en',
  direction: 'ltr',
  messages: NO_MESSAGES,
  overrides: undefined,
  translate: getResolve('en', NO_MESSAGES),
})

type ProviderProps = {
  locale: string
  messages?: Catalogues
  overrides?: Overrides
  dir?: 'ltr' | 'rtl'
  children?: ReactNode
}

/** Gives the components below it their language. The translate function stays the same until an input changes. */
export function InternationalizationProvider(props: ProviderProps) {
  const { locale, messages = NO_MESSAGES, overrides, children } = props
  // An explicit dir wins over the direction derived from the locale.
  const direction = props.dir ?? getLocaleDirection(locale)
  // Callers must keep messages and overrides stable too: they are compared by identity, so an
  // inline object rebuilds the value and rerenders its readers.
  const value = useMemo(
    () => ({ locale, direction, messages, overrides, translate: getResolve(locale, messages, overrides) }),
    [locale, direction, messages, overrides],
  )
  return <InternationalizationContext value={value}>{children}</InternationalizationContext>
}

/** The same with the kit's own catalogues. */
export function ComponentLocaleProvider({ locale, children }: { locale: string; children?: ReactNode }) {
  return (
    <InternationalizationProvider locale={locale} messages={componentMessages}>
      {children}
    </InternationalizationProvider>
  )
}

/** Translates the kit's own message ids, which begin with "@velmor.". */
export function useTranslator(): Translate {
  return useContext(InternationalizationContext).translate
}

export function useLocale(): string {
  return useContext(InternationalizationContext).locale
}
