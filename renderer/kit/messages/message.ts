/** The text of one message in one language; null when this language has none and the next one is asked. */
type MessageRecord = { defaultMessage: string | null }

export type Catalogue = { readonly [id: string]: MessageRecord }
export type Catalogues = { readonly [locale: string]: Catalogue }
export type Overrides = { readonly [locale: string]: { readonly [id: string]: string | null } }

/** Named arguments of a message, such as `label`. */
export type MessageValues = Record<string, string | number | boolean | Date | null | undefined>

export type Translate = (id: string, values?: MessageValues) => string

/** Catalogues are written as plain texts by id; this gives each the record that lookups read. */
export function catalogue(texts: Record<string, string>): Catalogue {
  return Object.fromEntries(Object.entries(texts).map(([id, defaultMessage]) => [id, { defaultMessage }]))
}
