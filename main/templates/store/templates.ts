/*
 * Keeps templates in the database: creating, reading, saving, copying and deleting them. Writes
 * run in a transaction that checks the row's present state first, and a change is noted only if
 * something was written. Three hashes guard these steps: the content hash stops a save over unseen
 * content, while the creation hash and the copy input hash tell a repeated request from a
 * different one under the same intent. A delete empties the row but keeps it, and that is how a
 * used intent stays known.
 */
import {
  type TemplateContent,
  templateCreateSchema,
  type TemplateDerivation,
  type TemplateDetail,
  type TemplateProvenance,
  type TemplateSaveResult,
} from '../../../shared/templates/index.ts'
import { AppIpcError, refusal } from '../../ipc/index.ts'
import {
  type Connection,
  digestOf,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import {
  contentOfRow,
  detailOfRow,
  findByIntent,
  hashOfContent,
  TEMPLATE_ROWS,
  type TemplateRow,
} from './template-rows.ts'

// An author's own templates. They have no copy in the cloud. Each is made for an intent of its maker's, which stays
// behind when the template is deleted: the same request again makes no second one.

/** Where a template comes from that no author has written by hand. */
interface TemplateOrigin {
  /** Otherwise a new one. */
  id?: string
  /**
   * Also brings a link from its report to the template, written in the same transaction.
   */
  provenance?: TemplateProvenance
  derivedFrom?: TemplateDerivation
}

/**
 * Gives null for an unknown id and for a deleted template alike.
 */
export function getTemplate(connection: Connection, id: string): TemplateDetail | null {
  const row = findLiveRow(connection, id)
  return row ? detailOfRow(row) : null
}

const findLiveRow = (connection: Connection, id: string): TemplateRow | undefined =>
  statement(connection, `${TEMPLATE_ROWS} WHERE id = ? AND deleted_at IS NULL`).get(id) as
    | TemplateRow
    | undefined

export function createTemplate(
  connection: Connection,
  input: TemplateContent & { intentId: string },
  origin?: TemplateOrigin,
  env: Env = systemEnv,
): TemplateDetail {
  // Input that doesn't fit the schema throws here, before the transaction starts. The hash below
  // is taken of the parsed content, without the intent.
  const { intentId, ...content } = templateCreateSchema.parse(input)
  // The origin counts as well: the same intent and content with another origin is a conflict, not
  // a repeat.
  const creationHash = digestOf({ ...content, origin: origin ?? null })
  return runInTransaction(connection, () => {
    const known = findByIntent(connection, intentId)
    if (known) {
      // Compares with what was first asked for, not with the present content. A repeated request
      // therefore still gets its template after the author has edited it, and sees the edited
      // state.
      if (known.deletedAt === null && known.creationHash === creationHash) return detailOfRow(known)
      throw new AppIpcError('CONFLICT', 'Template creation intent is no longer available.')
    }
    const { id = env.uuid(), provenance, derivedFrom } = origin ?? {}
    // Taken once, so that the creation time, the change time and the report link's time are equal.
    const now = env.now()
    // derivedFrom is looked at before provenance: a copy of a template made from a report is
    // stored as 'copy', although it keeps its provenance.
    statement(
      connection,
      `INSERT INTO templates (
         id, creation_intent_id, creation_hash, origin, provenance_json, derived_from_json, title, sections_json,
         structure_json, content_hash, created_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      id,
      intentId,
      creationHash,
      derivedFrom ? 'copy' : provenance ? 'deconstruction' : 'manual',
      provenance ? JSON.stringify(provenance) : null,
      derivedFrom ? JSON.stringify(derivedFrom) : null,
      ...columnsOf(content),
      now,
      now,
    )
    if (provenance)
      statement(
        connection,
        'INSERT INTO report_template_links (report_revision_id, template_id, created_at) VALUES (?, ?, ?)',
      ).run(provenance.reportRevisionId, id, now)
    noteChange(connection, null, 'templates')
    return getTemplate(connection, id)!
  })
}

/**
 * The order must match the columns in both the INSERT and the UPDATE: title, sections, structure,
 * content hash. A null structure stays null and does not become the text 'null'.
 */
const columnsOf = (content: TemplateContent) =>
  [
    content.title,
    JSON.stringify(content.sections),
    content.structure && JSON.stringify(content.structure),
    hashOfContent(content),
  ] as const

/** Nothing is written over a content that its author has not seen. */
export function saveTemplate(
  connection: Connection,
  { id, expectedContentHash, ...content }: TemplateContent & { id: string; expectedContentHash: string },
  env: Env = systemEnv,
): TemplateSaveResult {
  return runInTransaction(connection, () => {
    const stored = findLiveRow(connection, id)
    if (!stored) return { status: 'unavailable' }
    // If two windows both hold hash A and the first saves, the row moves on to hash B. The second
    // still sends A and gets a conflict with B. This comes before the content is compared, so an
    // outdated hash conflicts even if the content is already what is stored.
    if (stored.contentHash !== expectedContentHash)
      return { status: 'conflict', currentContentHash: stored.contentHash }
    // Unchanged content leaves updated_at alone, so the template doesn't jump to the top of the
    // list.
    if (hashOfContent(content) !== stored.contentHash) {
      statement(
        connection,
        `UPDATE templates SET title = ?, sections_json = ?, structure_json = ?, content_hash = ?, updated_at = ?
         WHERE id = ?`,
      ).run(...columnsOf(content), env.now(), id)
      noteChange(connection, null, 'templates')
    }
    return { status: 'saved', template: getTemplate(connection, id)! }
  })
}

/** A copy of what was made of a report belongs to that report as well. */
export function copyTemplate(
  connection: Connection,
  input: { id: string; intentId: string; title: string },
  env: Env = systemEnv,
): TemplateDetail {
  const { id, intentId, title } = input
  // Made of the request, not of the source's content, so later edits to the source don't turn a
  // repeat into a different request.
  const copyInputHash = digestOf({ id, intentId, title })
  return runInTransaction(connection, () => {
    // Comes before the source is looked up: a repeated request still gets its copy after the
    // source was deleted.
    const known = findByIntent(connection, intentId)
    if (known) {
      if (known.deletedAt === null && known.copyInputHash === copyInputHash) return detailOfRow(known)
      throw new AppIpcError('CONFLICT', 'Template copy intent is unavailable.')
    }
    const source = findLiveRow(connection, id)
    if (!source) throw refusal('gone', 'Template is unavailable.')
    const { provenance } = detailOfRow(source)
    // The new title must follow the spread, or the source's title would win. Handing on the
    // provenance is what makes createTemplate link the copy to the report too.
    const copy = createTemplate(
      connection,
      { ...contentOfRow(source), title, intentId },
      { derivedFrom: { kind: 'personal', id }, ...(provenance && { provenance }) },
      env,
    )
    // createTemplate doesn't know this hash, so it is added afterwards, within the same
    // transaction. Without it, a repeat of this request would be refused.
    statement(connection, 'UPDATE templates SET copy_input_hash = ? WHERE id = ?').run(copyInputHash, copy.id)
    return copy
  })
}

/** For good. What was made of it stays. */
export function deleteTemplate(connection: Connection, id: string, env: Env = systemEnv): void {
  runInTransaction(connection, () => {
    // Clears the content and its origin details, but leaves the intent and the request hashes.
    // updated_at stays as well, so a list can still continue from this row. A second delete
    // matches no row, which keeps the first deletion time and notes no change.
    const { changes } = statement(
      connection,
      `UPDATE templates SET deleted_at = ?, title = '', sections_json = '[]', structure_json = NULL,
         content_hash = '', provenance_json = NULL, derived_from_json = NULL
       WHERE id = ? AND deleted_at IS NULL`,
    ).run(env.now(), id)
    if (!changes) return
    statement(connection, 'DELETE FROM report_template_links WHERE template_id = ?').run(id)
    noteChange(connection, null, 'templates')
  })
}

/** What the assistant has made in a conversation. */
export const listDraftedTemplates = (connection: Connection, sessionId: string): string[] =>
  statement(
    connection,
    `SELECT template_id FROM agent_template_drafts
     WHERE session_id = ? AND status = 'published' AND template_id IS NOT NULL ORDER BY updated_at DESC`,
  )
    .pluck()
    .all(sessionId) as string[]
