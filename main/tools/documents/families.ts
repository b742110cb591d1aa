import type { ToolScope } from '../../assistant/index.ts'
import type { DocumentFamily } from './family.ts'

const loaders: (() => Promise<readonly DocumentFamily[]>)[] = []
let families: readonly DocumentFamily[] = []

/**
 * Lets the assistant find, read and write the documents of a subject by name. They are loaded with its tools, and found in
 * the order in which they were registered.
 */
export function registerDocuments(load: () => Promise<readonly DocumentFamily[]>): void {
  loaders.push(load)
}

/** The tools ask for them at once, so they are here before the first tool is made. */
export async function loadDocumentFamilies(): Promise<void> {
  families = (await Promise.all(loaders.map((load) => load()))).flat()
}

export const documentFamilies = (): readonly DocumentFamily[] => families

export const familyOf = (kind: unknown): DocumentFamily | undefined =>
  families.find((known) => known.kind === kind)

export const familiesOf = (scope: ToolScope): DocumentFamily[] =>
  families.filter(
    ({ foundIn, isThere }) => (!foundIn || foundIn === scope.scopeType) && (isThere?.(scope) ?? true),
  )
