/*
 * Tells a stored draft about volumes or chapters as a change with names and fields. Packages and
 * creations are described from the draft's content alone. Updates and deletions take an id from
 * the target path and look up the row that isn't deleted, which supplies the name and, for
 * updates, the values to be replaced.
 */
import type { ChangedThing, ChangeNote, WorldChange } from '../../../../../shared/assistant/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { draftField, type Fields, fieldsIn, idIn, recordsIn, type StoredDraft, textIn } from './draft.ts'

interface Node {
  title: string
  outline: string | null
  words: number | null
}

export function describeOutlineDraft(connection: Connection, draft: StoredDraft): WorldChange {
  const given = fieldsIn(draft)
  if (draft.kind === 'outline-package') {
    const things = [
      ...recordsIn(given.volumes).map((node) => newNode('volume', node)),
      ...recordsIn(given.chapters).map((node) => newNode('chapter', node)),
    ]
    // A package is told as a creation whatever operation the draft has stored.
    return { action: 'create', things }
  }
  const kind = draft.kind.startsWith('volume') ? 'volume' : 'chapter'
  if (draft.operation === 'create') return { action: 'create', things: [newNode(kind, given)] }
  const id = idIn(draft, `${kind}s`)
  const now = readNode(connection, kind, id)
  // The title in the draft stands in when the row is gone. Without one the name is empty, which
  // explainDraft reads as deleted.
  const name = now?.title ?? textIn(given.title)
  if (draft.operation === 'delete' || draft.kind.endsWith('deletion')) {
    // Only the boolean true counts: a text such as "true" lists no chapters.
    const titles = kind === 'volume' && given.cascade === true ? chaptersOf(connection, id) : []
    const notes: ChangeNote[] = titles.length > 0 ? [{ note: 'chaptersGo', titles }] : []
    return { action: 'delete', things: [{ kind, name, fields: [] }], notes }
  }
  // Without a row this gives undefined, not an empty "before", so the fields are shown as having
  // nothing to replace.
  const replaces = <T>(before: T) => (now ? { before } : undefined)
  const fields = [
    ...draftField('name', given.title, replaces(now?.title)),
    ...draftField('outline', outlineIn(given), replaces(now?.outline)),
    ...draftField('words', given.estimatedWordCount, replaces(now?.words)),
  ]
  return { action: 'update', things: [{ kind, name, fields }] }
}

/**
 * The default applies only to undefined. With summary "A" and outlineSummary null the result is
 * null, which empties the outline; with outlineSummary left out it is "A".
 */
const outlineIn = ({ summary, outlineSummary = summary }: Fields) => outlineSummary

const newNode = (kind: 'volume' | 'chapter', node: Fields): ChangedThing => ({
  kind,
  name: textIn(node.title),
  fields: [...draftField('outline', outlineIn(node)), ...draftField('words', node.estimatedWordCount)],
})

const readNode = (connection: Connection, kind: 'volume' | 'chapter', id: string): Node | undefined =>
  connection
    .prepare(
      kind === 'volume'
        ? `SELECT title, summary AS outline, estimated_word_count AS words FROM outline_nodes
           WHERE id = ? AND deleted_at IS NULL`
        : `SELECT title, outline_summary AS outline, estimated_word_count AS words FROM chapters
           WHERE id = ? AND deleted_at IS NULL`,
    )
    .get(id) as Node | undefined

const chaptersOf = (connection: Connection, volumeId: string): string[] =>
  connection
    .prepare('SELECT title FROM chapters WHERE volume_id = ? AND deleted_at IS NULL ORDER BY order_index')
    .pluck()
    .all(volumeId) as string[]
