/*
 * Offers the drafts still being edited that can't be submitted any more as texts to read, explain,
 * describe as a change or discard. Loading the module registers the listing; explanations and
 * descriptions are worked out later, on request, by looking the draft up again. Listing, lookup
 * and discarding share one SQL condition, so a draft that has left the set is gone for all of them
 * at once.
 */
import type { WorldChange, WritingPlan } from '../../../../shared/assistant/index.ts'
import {
  type Connection,
  type Env,
  type LocalDatabase,
  statement,
  systemEnv,
} from '../../../runtime/index.ts'
import type { StoredDraft } from './kinds/index.ts'
import { registerLeftTexts } from './left-texts.ts'

/**
 * The title is null when the target path leads to no known chapter, skill or volume and the
 * project isn't found either.
 */
interface DraftRow {
  id: string
  kind: string
  operation: string
  content: string
  title: string | null
}

/** Drafts that no tool can submit any more: of skills, assets, outlines and templates, and of chapters that are gone. */
const LEFT_DRAFTS = `
  FROM agent_document_drafts d
  WHERE d.session_id = @sessionId AND d.status = 'editing' AND NOT (d.kind = 'chapter-sync' AND EXISTS (
    SELECT 1 FROM chapters c WHERE c.deleted_at IS NULL
      AND d.target_path = 'app://projects/' || c.project_id || '/chapters/' || c.id || '/story.yaml'))`

// The lookups run from the most specific to the project, which would otherwise hide the others.
// The slashes around the id keep one id from matching inside a longer one. Deleted chapters aren't
// filtered out, so their drafts still get a title.
registerLeftTexts((connection, sessionId) => {
  const drafts = statement(
    connection,
    `SELECT d.id, d.kind, d.operation, d.content, coalesce(
       (SELECT title FROM chapters WHERE instr(d.target_path, '/chapters/' || id || '/')),
       (SELECT coalesce(display_name, name) FROM agent_skills WHERE instr(d.target_path, '/skills/' || id || '/')),
       (SELECT title FROM outline_nodes WHERE instr(d.target_path, '/volumes/' || id || '/')),
       (SELECT title FROM projects WHERE id = d.project_id)) AS title
     ${LEFT_DRAFTS} ORDER BY d.created_at, d.rowid`,
  ).all({ sessionId }) as DraftRow[]
  return drafts.map(({ id, kind, operation, content, title }) => ({
    id,
    kind: 'earlier-draft',
    title: ownTitleOf(content) ?? title ?? '',
    text: [content, ...filesOf(connection, id)].join('\n\n'),
    canDiscard: true,
    // Runs in a read of its own, possibly long after the listing. If the draft has been discarded
    // by then, the explanation is empty.
    explain: (database) => explainLeftDraft(database, { sessionId, id }),
    next: `A draft that an earlier version left behind. It can't be submitted. Once the author agrees, write what it says with ${writerOf(kind, operation)}.`,
  }))
})

/** A new thing has its name in the draft alone. What stands further in belongs to one of several. */
const ownTitleOf = (content: string): string | undefined =>
  /^(?:displayName|title|name):\s*["']?(\S.*?)["']?\s*$/m.exec(content)?.[1]

/** With what was frozen beside it, such as all that a deletion takes along. Data of the program's own is nothing to read. */
const filesOf = (connection: Connection, draftId: string): string[] =>
  statement(
    connection,
    `SELECT '## ' || name || char(10, 10) || content FROM (
       SELECT relative_path AS name, content, position FROM agent_document_draft_files WHERE draft_id = @draftId
       UNION ALL
       SELECT filename, content, 1000 FROM agent_document_draft_resources
       WHERE draft_id = @draftId AND filename NOT LIKE '%.json')
     ORDER BY position, name`,
  )
    .pluck()
    .all({ draftId }) as string[]

interface WantedDraft {
  sessionId: string
  id: string
}

async function explainLeftDraft(database: LocalDatabase, wanted: WantedDraft): Promise<string> {
  // Loaded on first use, and before the read begins, because the callback is synchronous and can't
  // wait for an import.
  const { explainDraft } = await import('./kinds/index.ts')
  return database.read((connection) => {
    const draft = findLeftDraft(connection, wanted)
    return draft ? explainDraft(connection, draft) : ''
  })
}

/** What the draft was to change; null for one that can only be read as it stands. */
export async function describeLeftDraft(
  database: LocalDatabase,
  wanted: WantedDraft,
): Promise<WorldChange | WritingPlan | null> {
  const { describeDraft, describePlanDraft } = await import('./kinds/index.ts')
  return database.read((connection) => {
    const draft = findLeftDraft(connection, wanted)
    if (!draft) return null
    // A plan has a shape of its own and is told as a writing plan; the other kinds become a world
    // change.
    return draft.kind === 'plan-set' ? describePlanDraft(connection, draft) : describeDraft(connection, draft)
  })
}

/**
 * Asks for the session as well as the id, so a draft of another session is not found.
 */
const findLeftDraft = (connection: Connection, wanted: WantedDraft): StoredDraft | undefined =>
  statement(
    connection,
    `SELECT d.id, d.kind, d.operation, d.project_id AS projectId, d.target_path AS targetPath, d.content
     ${LEFT_DRAFTS} AND d.id = @id`,
  ).get(wanted) as StoredDraft | undefined

/**
 * Searched from the top for the first part that occurs anywhere in the kind, so order matters if a
 * kind contains two of them.
 */
const WRITERS: [part: string, tool: string][] = [
  ['skill', 'manage_skill'],
  ['template', 'manage_template'],
  ['relationship', 'manage_asset_relationship'],
  ['outline', 'manage_outline_nodes'],
  ['deletion', 'manage_outline_nodes'],
  ['chapter-body', 'edit_document'],
  ['chapter-sync', 'prepare_chapter_sync'],
  ['plan', 'manage_chapter_plans'],
  ['research', 'write_deconstruction_report'],
]

function writerOf(kind: string, operation: string): string {
  // A template is a text as soon as it is saved.
  if (kind === 'template' && operation !== 'create') return 'edit_document'
  // 'chapter-outline' gives manage_outline_nodes, while 'asset-character' contains none of the
  // parts and falls to manage_assets.
  return WRITERS.find(([part]) => kind.includes(part))?.[1] ?? 'manage_assets'
}

/**
 * Opens no transaction, so the caller has to hold one if the row and its files are to change
 * together. An unknown or already discarded draft is passed over silently.
 */
export function discardLeftDraft(connection: Connection, given: WantedDraft, env: Env = systemEnv): void {
  const id = statement(connection, `SELECT d.id ${LEFT_DRAFTS} AND d.id = @id`).pluck().get(given) as
    | string
    | undefined
  if (id === undefined) return
  // The row stays, with its content emptied; the new status takes it out of the shared condition.
  statement(
    connection,
    "UPDATE agent_document_drafts SET status = 'discarded', content = '', updated_at = ? WHERE id = ?",
  ).run(env.now(), id)
  for (const table of ['agent_document_draft_files', 'agent_document_draft_resources'])
    statement(connection, `DELETE FROM ${table} WHERE draft_id = ?`).run(id)
}
