import { stableStringify } from '../../../shared/json.ts'

/** The name by which a model knows a document: its kind, its title as the author wrote it, and what tells it from others. */
export interface DocumentLocator {
  kind: string
  name: string
  /** What documents of the same title differ in, such as the chapter's number. */
  filter?: Record<string, string | number>
  /** One part of a document that has several. */
  section?: string
}

/** What a model has said of a document so far. */
export type DocumentQuery = Partial<DocumentLocator>

export function matchesLocator(
  candidate: DocumentLocator,
  { kind, name, filter = {}, section }: DocumentQuery,
): boolean {
  return (
    (kind === undefined || candidate.kind === kind) &&
    (name === undefined || candidate.name === name) &&
    (section === undefined || candidate.section === section) &&
    Object.entries(filter).every(([key, value]) => candidate.filter?.[key] === value)
  )
}

/** Documents of one title are told apart by their places among them; whoever has no namesake needs none. */
export const placesAmongNamesakes = (names: readonly string[]): ({ number: number } | undefined)[] =>
  names.map((name, index) => {
    const countIn = (some: readonly string[]) => some.filter((other) => other === name).length
    return countIn(names) > 1 ? { number: countIn(names.slice(0, index + 1)) } : undefined
  })

/** The same for equal names, whatever else was sent with them. */
export const aliasKey = ({ kind, name, filter, section }: DocumentQuery): string =>
  stableStringify([kind, name, filter, section])

/** What `aliasKey` was made of. */
export function queryOfAlias(key: string): DocumentQuery {
  const [kind, name, filter, section] = (JSON.parse(key) as unknown[]).map((part) => part ?? undefined)
  return { kind, name, filter, section } as DocumentQuery
}
