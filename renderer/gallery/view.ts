import { useEffect, useState } from 'react'
import type { Language } from '../../shared/text/index.ts'

export const SCHEMES = ['system', 'light', 'dark'] as const

export type Scheme = (typeof SCHEMES)[number]
export type Locale = 'en' | Exclude<Language, 'en-US'>

/** Written down once more: with the program's own list the program itself would load, and find no main process. */
const KNOWN: Record<Locale, true> = {
  en: true,
  'zh-CN': true,
  'ja-JP': true,
  'ko-KR': true,
  'vi-VN': true,
  'th-TH': true,
}
export const LOCALES = Object.keys(KNOWN) as Locale[]

/** What the gallery shows. It stands in the address, so that a view can be reloaded, shared and tested. */
export type View = { scheme: Scheme; locale: Locale; section: string | undefined }

export function useView(): [View, (change: Partial<View>) => void] {
  const [view, setView] = useState(readView)
  useEffect(() => {
    const { section, ...rest } = view
    history.replaceState(null, '', `?${new URLSearchParams(section ? { ...rest, section } : rest)}`)
  }, [view])
  return [view, (change) => setView((current) => ({ ...current, ...change }))]
}

function readView(): View {
  const address = new URLSearchParams(location.search)
  return {
    scheme: SCHEMES.find((scheme) => scheme === address.get('scheme')) ?? 'system',
    locale: LOCALES.find((locale) => locale === address.get('locale')) ?? 'en',
    section: address.get('section') ?? undefined,
  }
}
