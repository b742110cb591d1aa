import { isRecord, parsedJson } from '../../../shared/json.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { SyncRecoveryEntry, SyncRecoveryView } from '../../../shared/sync/conflicts.ts'
import type { Connection } from '../../runtime/index.ts'
import { type EntityPayload, type EntityTable, getVaultOwner } from '../outbox/index.ts'
import { novelTitleOf, readableText, titleOf } from './texts-of.ts'

interface StoredEntry {
  id: string
  entityType: EntityTable
  sourceId: string
  reason: string
  payload: string
  createdAt: number
}

const COLUMNS = `id, entity_type AS entityType, source_id AS sourceId, reason, payload_json AS payload,
  created_at AS createdAt`

const payloadOf = ({ payload }: StoredEntry): EntityPayload => {
  const row = parsedJson(payload)
  return isRecord(row) ? row : {}
}

/** What sync has replaced or taken away, the latest first. As long as there is something to decide, nothing is replaced. */
export function listSyncRecovery(connection: Connection, offset = 0, limit = 20): SyncRecoveryEntry[] {
  const entries = connection
    .prepare(
      `SELECT ${COLUMNS} FROM sync_recovery_entries WHERE owner_user_id = ? AND NOT EXISTS (
         SELECT 1 FROM sync_conflicts
         WHERE entity_table = entity_type AND entity_id = source_id AND resolved_at IS NULL
       ) ORDER BY created_at DESC, id LIMIT ? OFFSET ?`,
    )
    .all(getVaultOwner(connection) ?? '', limit, offset) as StoredEntry[]
  return entries.map((entry) => {
    const row = payloadOf(entry)
    const title = titleOf(connection, entry.entityType, row) || entry.sourceId
    const { id, reason, createdAt } = entry
    return { id, title, novelTitle: novelTitleOf(connection, row), reason, createdAt }
  })
}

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
  return { title: titleOf(connection, entry.entityType, row) || entry.sourceId, texts }
}

/** The whole entry as a file says it; undefined when there is none. */
export function exportOfRecovery(connection: Connection, id: string): string | undefined {
  const entry = findEntry(connection, id)
  if (!entry) return undefined
  const { entityType, sourceId, reason, createdAt } = entry
  const said = { format: 'larkspindle-recovery-v1', entityType, sourceId, reason, capturedAt: createdAt }
  return JSON.stringify({ ...said, payload: payloadOf(entry) }, null, 2)
}
