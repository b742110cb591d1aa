/*
 * Lists, previews and exports the words that sync has replaced or taken away. All three read the
 * same columns for the present owner of the vault and parse the stored payload; list and preview
 * then name the entry after its row. Entries whose row is still in question are left out of the
 * list, but can be found by their id.
 */
import { isRecord, parsedJson } from '../../../shared/json.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { SyncRecoveryEntry, SyncRecoveryView } from '../../../shared/sync/conflicts.ts'
import type { Connection } from '../../runtime/index.ts'
import { type EntityPayload, type EntityTable, getVaultOwner } from '../outbox/index.ts'
import { listOpenConflicts } from '../rows/conflicts.ts'
import { nameOf, readableText } from './texts-of.ts'

interface StoredEntry {
  id: string
  entityType: EntityTable
  sourceId: string
  reason: string
  payload: string
  createdAt: number
}

/**
 * The aliases have to match StoredEntry, since the rows are cast to it unchecked.
 */
const COLUMNS = `id, entity_type AS entityType, source_id AS sourceId, reason, payload_json AS payload,
  created_at AS createdAt`

/**
 * A payload that cannot be parsed or is no object counts as an empty row. The entry then stays in
 * the list, titled by its source id.
 */
const payloadOf = ({ payload }: StoredEntry): EntityPayload => {
  const row = parsedJson(payload)
  return isRecord(row) ? row : {}
}

/** What sync has replaced or taken away, the latest first. As long as there is something to decide, nothing is replaced. */
export function listSyncRecovery(connection: Connection, offset = 0, limit = 20): SyncRecoveryEntry[] {
  // Pairs of table and row id, handed to SQLite as one JSON parameter. An id alone would not do,
  // as rows of two tables may share it.
  const asked = listOpenConflicts(connection).map(({ table, localId }) => [table, localId])
  const entries = connection
    .prepare(
      `SELECT ${COLUMNS} FROM sync_recovery_entries WHERE owner_user_id = ?
         AND (entity_type, source_id) NOT IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))
       ORDER BY created_at DESC, id LIMIT ? OFFSET ?`,
    )
    .all(getVaultOwner(connection) ?? '', JSON.stringify(asked), limit, offset) as StoredEntry[]
  return entries.map((entry) => {
    const name = nameOf(connection, entry.entityType, payloadOf(entry))
    const { id, sourceId, reason, createdAt } = entry
    return { id, ...name, title: name.title || sourceId, reason, createdAt }
  })
}

/**
 * The owner is part of the lookup, so an id that belongs to another account finds nothing.
 */
function findEntry(connection: Connection, id: string): StoredEntry | undefined {
  return connection
    .prepare(`SELECT ${COLUMNS} FROM sync_recovery_entries WHERE id = ? AND owner_user_id = ?`)
    .get(id, getVaultOwner(connection) ?? '') as StoredEntry | undefined
}

export function previewSyncRecovery(connection: Connection, id: string): SyncRecoveryView | null {
  const entry = findEntry(connection, id)
  if (!entry) return null
  const row = payloadOf(entry)
  const texts = [
    ...AUTHOR_WORDS[entry.entityType],
    ...(entry.entityType === 'chapters' ? ['plain_text'] : []),
    ...(entry.entityType === 'projects' ? ['writing_resume_note'] : []),
  ]
    .map((column) => ({ column, text: readableText(column, row[column]) }))
    .filter(({ text }) => text.trim() !== '')
  // Names the entry from its stored payload, not from the living row, which may be gone or say
  // something else by now.
  return { title: nameOf(connection, entry.entityType, row).title || entry.sourceId, texts }
}

/** The whole entry as a file says it; undefined when there is none. */
export function exportOfRecovery(connection: Connection, id: string): string | undefined {
  const entry = findEntry(connection, id)
  if (!entry) return undefined
  const { entityType, sourceId, reason, createdAt } = entry
  const said = { format: 'larkspindle-recovery-v1', entityType, sourceId, reason, capturedAt: createdAt }
  return JSON.stringify({ ...said, payload: payloadOf(entry) }, null, 2)
}
