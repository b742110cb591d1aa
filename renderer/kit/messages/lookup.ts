import { IntlMessageFormat } from 'intl-messageformat'
import { enSource } from './catalogues/en.ts'
import { warnOnce } from './development.ts'
import type { Catalogues, Overrides, Translate } from './message.ts'

export { enSource as EN_CATALOG }

/** The tags to try, most specific first. Tags only ever lose their end: "th" does not lead to "th-TH". */
export function resolveLocaleChain(locale: string): string[] {
  const subtags = (parseTag(locale)?.baseName ?? locale).split('-')
  return subtags.map((_, dropped) => subtags.slice(0, subtags.length - dropped).join('-'))
}

/** One text per id. Every override beats every catalogue; within each, the more specific tag wins. */
export function getLookup(locale: string, messages: Catalogues, overrides?: Overrides): Map<string, string> {
  const chain = resolveLocaleChain(locale)
  const lookup = new Map<string, string>()
  const add = (id: string, text: string | null) => {
    if (text != null && !lookup.has(id)) lookup.set(id, text)
  }
  for (const tag of chain) {
    for (const [id, text] of Object.entries(overrides?.[tag] ?? {})) add(id, text)
  }
  for (const tag of chain) {
    for (const [id, record] of Object.entries(messages[tag] ?? {})) add(id, record.defaultMessage)
  }
  return lookup
}

/**
 * Texts asked for without values come back as they are written, placeholders included; with values they are
 * formatted as ICU messages in the given locale.
 */
export function getResolve(locale: string, messages: Catalogues, overrides?: Overrides): Translate {
  const lookup = getLookup(locale, messages, overrides)
  return (id, values) => {
    const text = lookup.get(id) ?? enSource[id]?.defaultMessage
    if (text == null) {
      warnOnce(id, 'Messages', `There is no text for "${id}".`)
      return id
    }
    return values ? String(getFormatter(text, locale).format(values)) : text
  }
}

/** Compiled messages of the whole page. */
const formatterCache = new Map<string, IntlMessageFormat>()

export function getFormatter(message: string, locale: string): IntlMessageFormat {
  const key = `${locale}::${message}`
  const known = formatterCache.get(key)
  if (known) return known
  const formatter = new IntlMessageFormat(message, parseTag(locale)?.toString() ?? 'en')
  formatterCache.set(key, formatter)
  return formatter
}

export function getLocaleDirection(locale: string): 'ltr' | 'rtl' {
  const tag = parseTag(locale)
  return tag && textDirection(tag) === 'rtl' ? 'rtl' : 'ltr'
}

/** Browsers moved the text information from a property to a method; the type library knows neither yet. */
function textDirection(locale: Intl.Locale & { getTextInfo?(): TextInfo; textInfo?: TextInfo }) {
  return (locale.getTextInfo?.() ?? locale.textInfo)?.direction
}

type TextInfo = { direction?: string }

/** A page in a language that nobody can name still has its texts. */
function parseTag(locale: string): Intl.Locale | undefined {
  try {
    return new Intl.Locale(locale)
  } catch {
    return undefined
  }
}
