/*
 * Tells a draft about a relationship as an update or a deletion, never as a creation. The id in
 * the target path leads to the latest stored state, which gives the name from both ends and the
 * values that the draft's fields would replace.
 */
import type { WorldChange } from '../../../../../shared/assistant/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { draftField, fieldsIn, idIn, type StoredDraft } from './draft.ts'

interface Relationship {
  source: string
  target: string
  type: string
  description: string | null
}

/** Whatever a relationship was to become: its history isn't the draft's to say. */
export function describeRelationshipDraft(connection: Connection, draft: StoredDraft): WorldChange {
  const now = readRelationship(connection, idIn(draft, 'relationships'))
  // Left empty when no state is found, by which explainDraft knows that the target is gone.
  const name = now ? `${now.source} → ${now.target}` : ''
  const given = fieldsIn(draft)
  // Ending one leaves its past as it was, and deleting it doesn't.
  if (draft.operation === 'delete' || given.action === 'clear')
    return { action: 'delete', things: [{ kind: 'relationship', name, fields: [] }] }
  const replaces = (before: string | null | undefined) => (now ? { before } : undefined)
  const fields = [
    ...draftField('relation', given.relationType, replaces(now?.type)),
    ...draftField('description', given.description, replaces(now?.description)),
  ]
  return { action: 'update', things: [{ kind: 'relationship', name, fields }] }
}

/**
 * One ref can have several changes. The newest "set" wins, and rowid decides between equal times.
 * A later "clear" is passed over, so an ended relationship still has its name here.
 */
const readRelationship = (connection: Connection, ref: string): Relationship | undefined =>
  connection
    .prepare(
      `SELECT source.name AS source, target.name AS target, relation_type AS type, change.description
       FROM asset_relation_changes change
       JOIN assets source ON source.id = source_asset_id JOIN assets target ON target.id = target_asset_id
       WHERE relation_ref = ? AND action = 'set' AND change.deleted_at IS NULL
       ORDER BY change.created_at DESC, change.rowid DESC LIMIT 1`,
    )
    .get(ref) as Relationship | undefined
