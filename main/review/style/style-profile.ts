/*
 * Keeps an author's muted hints and model picks in one table and notes each change for sync. Both
 * ways of writing tidy their input, build a target key and pass it to writeEntry, which derives
 * the row's id from that key, so the same decision meets the same row again. Depending on what it
 * finds, it leaves the row, overwrites it or inserts a new one. Taking back only sets a time on
 * the row. Reading gives either whole entries for a list or just the muted categories and terms.
 */
import { parsedRecord } from '../../../shared/json.ts'
import {
  type ModelPickInput,
  type ModelPreference,
  STYLE_GENERATION_SURFACES,
  type StyleProfileEntry,
  type StyleProfileKind,
  type StyleProfileQuery,
  type StyleScope,
  type SuppressionInput,
  type SuppressionSnapshot,
} from '../../../shared/lint/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityRestore, recordEntityUpdate } from '../../sync/outbox/index.ts'
import {
  MODEL_PREFERENCE_CATEGORY,
  modelPreferenceTargetKey,
  styleProfileEntryId,
  styleProfileTargetKey,
} from './target-keys.ts'

// What an author has decided once and for all: hints they want to hear no more of, and the model they pick for a kind of
// text. An entry is never deleted here: one that was taken back comes to life again with the same decision.

interface EntryRow {
  id: string
  scope: StyleScope
  project_id: string | null
  kind: StyleProfileKind
  category: string
  target_key: string
  payload_json: string | null
  source_json: string | null
  created_at: number
  updated_at: number
  /**
   * An entry holds only while this and deleted_at are both null.
   */
  revoked_at: number | null
  deleted_at: number | null
}

/** Mutes a kind of hint, or one term of it. What is muted already stays as it was. */
export function upsertSuppression(
  connection: Connection,
  input: SuppressionInput,
  env: Env = systemEnv,
): StyleProfileEntry {
  const category = input.category.trim()
  if (!category) throw new Error('Suppression category is required.')
  const projectId = projectOf(input.scope, input.projectId, 'suppression')
  // Undefined means that this kind has no term, an empty string that one was needed and came
  // blank; only the second is refused on the next line.
  const term = input.kind === 'term_suppression' ? displayTerm(input.term) : undefined
  if (term === '') throw new Error('A term suppression requires a term.')
  // Blank parts are left out altogether. A muted category without a label gives an empty object,
  // which writeEntry stores as NULL.
  const payload = { ...(term && { term }), ...(input.label?.trim() && { label: input.label.trim() }) }
  const { kind, scope } = input
  // The key folds the term further than the payload does: 'Foo' is stored as typed, but its key
  // ends in 'foo'. Spellings that differ only in case therefore share one entry.
  const targetKey = styleProfileTargetKey({ scope, projectId, kind, category, term })
  return writeEntry(
    connection,
    {
      scope,
      projectId,
      kind,
      category,
      targetKey,
      payload,
      source: input.source ?? null,
      replacesLive: false,
    },
    env,
  )
}

/**
 * NFC makes one form of letters typed with a separate accent and those typed as one character.
 * Case is kept, since this is what the author gets to see: ' A|b  c ' becomes 'A|b c'.
 */
const displayTerm = (term: string | null | undefined): string =>
  (term ?? '').normalize('NFC').trim().replaceAll(/\s+/g, ' ')

/** The latest pick counts. */
export function recordModelPreference(
  connection: Connection,
  input: ModelPickInput,
  env: Env = systemEnv,
): StyleProfileEntry {
  const { scope, surface } = input
  const projectId = projectOf(scope, input.projectId, 'model preference')
  const [providerId, modelId] = [input.providerId.trim(), input.modelId.trim()]
  if (!providerId) throw new Error('A model preference requires a providerId.')
  if (!modelId) throw new Error('A model preference requires a modelId.')
  // The key names the kind of text but not the model, so a new pick lands on the row of the old
  // one; replacesLive lets it overwrite a pick that still holds.
  return writeEntry(
    connection,
    {
      scope,
      projectId,
      kind: 'model_preference',
      category: MODEL_PREFERENCE_CATEGORY,
      targetKey: modelPreferenceTargetKey(scope, projectId, surface),
      payload: { surface, providerId, modelId, pickedAt: input.pickedAt ?? env.now() },
      source: null,
      replacesLive: true,
    },
    env,
  )
}

function projectOf(scope: StyleScope, given: string | null | undefined, what: string): string | null {
  // A blank id counts as none. Both mismatches throw, so scope and project id agree in whatever is
  // written from here.
  const projectId = given?.trim() || null
  if (scope === 'project' && !projectId) throw new Error(`A project-scoped ${what} requires a projectId.`)
  if (scope === 'global' && projectId) throw new Error(`A global ${what} must not carry a projectId.`)
  return projectId
}

interface Decision {
  scope: StyleScope
  projectId: string | null
  kind: StyleProfileKind
  category: string
  targetKey: string
  payload: object
  source: object | null
  /** Whether it takes the place of one that holds. */
  replacesLive: boolean
}

function writeEntry(connection: Connection, decision: Decision, env: Env): StyleProfileEntry {
  const id = styleProfileEntryId(decision.targetKey)
  const before = findRow(connection, id)
  // With no earlier row the comparison is undefined against null and so false, and the code goes
  // on to the insert.
  const isLive = before?.revoked_at === null && before.deleted_at === null
  // Leaves before the clock is read or anything written, so muting twice gives sync nothing to
  // send.
  if (isLive && !decision.replacesLive) return entryFromRow(before)
  const payload = Object.keys(decision.payload).length > 0 ? JSON.stringify(decision.payload) : null
  const source = decision.source && JSON.stringify(decision.source)
  const now = env.now()
  if (before) {
    // The fields that make up the key stay untouched, since the id stands for them, and created_at
    // keeps the time of the first decision.
    statement(
      connection,
      `UPDATE style_profile_entries
       SET payload_json = ?, source_json = ?, updated_at = ?, revoked_at = NULL, deleted_at = NULL
       WHERE id = ?`,
    ).run(payload, source, now, id)
    // Goes by the row as it was before the update, which has just cleared deleted_at. A row that
    // was only taken back counts as an update, a deleted one as a restore.
    const record = before.deleted_at === null ? recordEntityUpdate : recordEntityRestore
    record(connection, 'style_profile_entries', id, env)
  } else {
    const { scope, projectId, kind, category, targetKey } = decision
    statement(
      connection,
      `INSERT INTO style_profile_entries (
         id, scope, project_id, kind, category, target_key, payload_json, source_json, created_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(id, scope, projectId, kind, category, targetKey, payload, source, now, now)
    recordEntityCreate(connection, 'style_profile_entries', id, env)
  }
  // Read again so that the result has what is stored, with the creation time of an older row.
  return entryFromRow(findRow(connection, id)!)
}

/** What was never muted, or is no longer, may be taken back again. */
export function revokeStyleProfileEntry(
  connection: Connection,
  givenId: string,
  env: Env = systemEnv,
): { ok: true } {
  const id = givenId.trim()
  if (!id) throw new Error('Style profile entry id is required.')
  const now = env.now()
  // The conditions skip rows that are missing, deleted or already taken back. The first time of
  // taking back is thus kept, and only a real change is noted for sync.
  const { changes } = statement(
    connection,
    `UPDATE style_profile_entries SET revoked_at = ?, updated_at = ?
     WHERE id = ? AND revoked_at IS NULL AND deleted_at IS NULL`,
  ).run(now, now, id)
  if (changes > 0) recordEntityUpdate(connection, 'style_profile_entries', id, env)
  return { ok: true }
}

/** The decisions for one novel, or those for all; the newest first. */
export function listStyleProfileEntries(
  connection: Connection,
  query: StyleProfileQuery,
): StyleProfileEntry[] {
  const { scope, kinds = [], includeRevoked = false } = query
  // IS also matches the NULL that global entries have as their project, where an equals sign would
  // match nothing. SQLite has no boolean type, so the flag goes in as 0 or 1, and 1 lets revoked
  // rows through.
  const rows = statement(
    connection,
    `SELECT * FROM style_profile_entries
     WHERE scope = ? AND project_id IS ? AND deleted_at IS NULL AND (revoked_at IS NULL OR ?)
     ORDER BY created_at DESC, id DESC`,
  ).all(
    scope,
    scope === 'project' ? (query.projectId?.trim() ?? '') : null,
    Number(includeRevoked),
  ) as EntryRow[]
  // An empty list of kinds means all of them.
  return rows.filter(({ kind }) => kinds.length === 0 || kinds.includes(kind)).map(entryFromRow)
}

/** What is muted in a novel: there, and everywhere. */
export function getSuppressionSnapshot(
  connection: Connection,
  projectId: string | null,
): SuppressionSnapshot {
  // With a null project id the comparison is never true in SQL, which leaves just the global
  // entries.
  const rows = statement(
    connection,
    `SELECT kind, category, target_key FROM style_profile_entries
     WHERE (scope = 'global' OR project_id = ?) AND kind <> 'model_preference'
       AND revoked_at IS NULL AND deleted_at IS NULL
     ORDER BY category, target_key`,
  ).all(projectId) as Pick<EntryRow, 'kind' | 'category' | 'target_key'>[]
  const categories = new Set<string>()
  // Keyed by category and term, so that a term muted both everywhere and in this novel appears
  // once.
  const terms = new Map<string, { category: string; term: string }>()
  for (const { kind, category, target_key: key } of rows) {
    // Takes the folded term from the end of the key:
    // 'global||term_suppression|phrasing.cliche|foo' gives 'foo'. This holds only as long as no
    // plain bar can stand in the term part of a key.
    const term = key.slice(key.lastIndexOf('|') + 1)
    if (kind === 'category_suppression') categories.add(category)
    else if (term) terms.set(`${category}|${term}`, { category, term })
  }
  return { categories: [...categories], terms: [...terms.values()] }
}

const findRow = (connection: Connection, id: string) =>
  statement(connection, 'SELECT * FROM style_profile_entries WHERE id = ?').get(id) as EntryRow | undefined

function entryFromRow(row: EntryRow): StyleProfileEntry {
  // The fields are read even where payload_json is NULL, so parsedRecord must give an object for
  // that too. A field that is not a string becomes null instead of failing the whole list.
  const payload = parsedRecord(row.payload_json)
  const textOf = (value: unknown) => (typeof value === 'string' ? value : null)
  return {
    id: row.id,
    scope: row.scope,
    projectId: row.project_id,
    kind: row.kind,
    category: row.category,
    targetKey: row.target_key,
    term: row.kind === 'term_suppression' ? textOf(payload.term) : null,
    label: textOf(payload.label),
    modelPreference: row.kind === 'model_preference' ? modelPreferenceOf(payload, row.updated_at) : null,
    source: row.source_json === null ? null : parsedRecord(row.source_json),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    revokedAt: row.revoked_at,
  }
}

/** Null where a newer program has stored something that this one does not know. */
function modelPreferenceOf(payload: Record<string, unknown>, updatedAt: number): ModelPreference | null {
  const { providerId, modelId, pickedAt } = payload
  // Searching the known surfaces, instead of casting the stored value, leaves undefined for an
  // unknown one, and the whole preference then becomes null.
  const surface = STYLE_GENERATION_SURFACES.find((known) => known === payload.surface)
  if (!surface || typeof providerId !== 'string' || typeof modelId !== 'string' || !providerId || !modelId)
    return null
  // A pick stored without a usable time is dated by the last change of its row.
  return { surface, providerId, modelId, pickedAt: typeof pickedAt === 'number' ? pickedAt : updatedAt }
}
