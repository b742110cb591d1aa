import type { LeftText } from '../../../../shared/assistant/index.ts'
import { digestOf, DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection, LocalDatabase } from '../../../runtime/index.ts'
import type { DocumentEntry, DocumentFamily } from '../family.ts'
import { sameInAll } from '../formats.ts'
import { matchesLocator } from '../locators.ts'
import { documentPath, parseDocumentPath } from '../paths.ts'

/**
 * What earlier versions left unfinished in a conversation. Nothing can submit it any more: it is read, and written anew with
 * today's tools.
 */
interface LeftDocument extends LeftText {
  /** How the assistant goes on from there. */
  next: string
  /** What the model needs to understand it. Asked only when it is read: every message looks whether there is anything left. */
  explain?: (database: LocalDatabase) => Promise<string>
}

type ListLeftTexts = (connection: Connection, sessionId: string) => LeftDocument[]

const lists: ListLeftTexts[] = []

export const registerLeftTexts = (list: ListLeftTexts): void => void lists.push(list)

export const listLeftTexts: ListLeftTexts = (connection, sessionId) =>
  lists.flatMap((list) => list(connection, sessionId))

const leftIn = (connection: Connection, { role, sessionId }: ToolScope, kind: LeftText['kind']) =>
  role === 'author' ? listLeftTexts(connection, sessionId).filter((text) => text.kind === kind) : []

const UNNAMED = 'Untitled'

/** Several may be called the same. */
const entryOf = ({ id, kind, title: name }: LeftDocument, index: number): DocumentEntry => ({
  path: documentPath('draft', [id, 'text.md']),
  locator: { kind, name: name || UNNAMED, filter: { number: index + 1 } },
})

/** Only where there are any does a model hear of them. */
export const leftTexts = (kind: LeftText['kind']): DocumentFamily => ({
  kind,
  isThere: (scope) => scope.database.read((connection) => leftIn(connection, scope, kind).length > 0),
  format: { type: 'markdown', texts: sameInAll({ hint: 'Read only.', example: '' }), maxChars: 0 },
  find: (connection, scope, wanted) =>
    leftIn(connection, scope, kind)
      .map(entryOf)
      .filter(({ locator }) => matchesLocator(locator, wanted)),
  async read(scope, path) {
    const [id] = parseDocumentPath(path).segments
    const left = scope.database
      .read((connection) => leftIn(connection, scope, kind))
      .find((text) => text.id === id)
    if (!left) throw new DocumentError('DOCUMENT_NOT_FOUND', 'It was discarded.')
    const text = [left.text, await left.explain?.(scope.database)].filter(Boolean).join('\n\n---\n')
    return { text, revision: digestOf([path, text]), locked: { code: 'READ_ONLY', message: left.next } }
  },
})
