/*
 * Keeps template drafts in the database and decides which of them a conversation may read or
 * change. Reading goes through requireTemplateDraft, which looks only at drafts of the scope's own
 * session. Changing goes through requireWritableDraft, which adds the checks on status, report and
 * run. The draft it returns is then given to saveTemplateDraft, which writes all editable fields
 * from that object, so it must be the one just read. Lists and objects are stored as JSON text and
 * parsed on the way out.
 */
import { parsedList, parsedRecord } from '../../../shared/json.ts'
import type { TemplateStructure } from '../../../shared/templates/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { type Connection, type Env, type NarrativeLanguage, systemEnv } from '../../runtime/index.ts'
import { isMainResearchScope } from '../tasks/index.ts'
import type { TemplateMechanism } from './mechanisms.ts'

// A template grows as a draft before it is one. Only its conversation ever writes a draft, one call after the other, so each
// change is made to what is there.

/** What a novel will get, and what its author fills in or leaves out. */
export type TemplateComponents = Omit<
  Partial<TemplateStructure>,
  'scaffoldVersion' | 'summary' | 'useCases' | 'phases' | 'beats'
>

export interface TemplateDraft {
  id: string
  /** Of a template that is made from a report. */
  taskId: string | null
  language: NarrativeLanguage
  title: string
  summary: string
  useCases: string[]
  mechanisms: TemplateMechanism[]
  components: TemplateComponents
  /**
   * Goes up by one with each saveTemplateDraft.
   */
  revision: number
  status: 'editing' | 'published'
  templateId: string | null
}

/**
 * The row as it is read: these three fields are still JSON text until toDraft parses them.
 */
interface DraftRow extends Omit<TemplateDraft, 'useCases' | 'mechanisms' | 'components'> {
  useCases: string
  mechanisms: string
  components: string
}

/**
 * The alias names match the fields of TemplateDraft, so a row can be spread into a draft. The text
 * ends in the WHERE clause so that an ORDER BY can follow.
 */
const DRAFTS = `
  SELECT id, task_id AS taskId, language, title, summary, use_cases_json AS useCases, mechanisms_json AS mechanisms,
    components_json AS components, revision, status, template_id AS templateId
  FROM agent_template_drafts WHERE session_id = @sessionId`

const toDraft = (row: DraftRow): TemplateDraft => ({
  ...row,
  useCases: parsedList(row.useCases) as string[],
  mechanisms: parsedList(row.mechanisms) as TemplateMechanism[],
  components: parsedRecord(row.components) as TemplateComponents,
})

/** The latest change first. */
export const listTemplateDrafts = (connection: Connection, sessionId: string): TemplateDraft[] =>
  (connection.prepare(`${DRAFTS} ORDER BY updated_at DESC, id DESC`).all({ sessionId }) as DraftRow[]).map(
    toDraft,
  )

/** So many are named at once. */
export const MOST_LISTED = 20

/**
 * After this call the compiler treats runId as a string, which openDraft needs when it records the
 * run of a task.
 */
export function assertAuthoringScope(scope: ToolScope): asserts scope is ToolScope & { runId: string } {
  if (isMainResearchScope(scope)) return
  throw new DocumentError('SCOPE_DENIED', 'Template authoring requires an active main general conversation.')
}

/** Without an id the one that is being written, as long as there is only one. */
export function requireTemplateDraft(
  connection: Connection,
  scope: ToolScope,
  draftId: string | null | undefined,
): TemplateDraft {
  assertAuthoringScope(scope)
  const drafts = listTemplateDrafts(connection, scope.sessionId)
  const open = drafts.filter(({ status }) => status === 'editing')
  // With an id a published draft is found too, so it can still be shown. Without one exactly one
  // draft must be in editing: with none or with two the result is undefined and the call fails.
  const draft = draftId ? drafts.find(({ id }) => id === draftId) : open.length === 1 ? open[0] : undefined
  if (draft) return draft
  // The error carries the ids and titles of up to 20 open drafts, so that the next call can name
  // one of them.
  throw new DocumentError(
    'DRAFT_UNAVAILABLE',
    'Template draft is unavailable in this conversation. For a saved template, find_documents(kind="template"), read_document its read arguments, then edit_document with the same kind/name/filter.',
    { modelView: { drafts: open.slice(0, MOST_LISTED).map(({ id, title }) => ({ draftId: id, title })) } },
  )
}

/** For a template from a report the author's consent lasts as long as the run that has asked for it. */
export function requireWritableDraft(
  connection: Connection,
  scope: ToolScope,
  draftId: string | null | undefined,
): TemplateDraft {
  const draft = requireTemplateDraft(connection, scope, draftId)
  // This comes before the checks on the report, so a published draft is refused as read-only even
  // if its report is gone.
  if (draft.status === 'published') throw new DocumentError('READ_ONLY', 'Published templates are immutable.')
  // A draft without a task is the author's own design. No report stands behind it, so no run has
  // to match.
  if (draft.taskId === null) return draft
  // The left joins keep the task's row when its report or its owner is missing. Either then reads
  // as null, and the two cases get different errors below.
  const { reportId, runId } = connection
    .prepare(
      `SELECT r.id AS reportId, o.run_id AS runId FROM deconstruction_tasks t
         LEFT JOIN research_reports r ON r.id = t.report_revision_id
         LEFT JOIN research_run_owners o ON o.task_id = t.id
       WHERE t.id = ?`,
    )
    .get(draft.taskId) as { reportId: string | null; runId: string | null }
  // Checked before the run, because asking for approval again cannot help once the report is
  // deleted.
  if (reportId === null)
    throw new DocumentError(
      'REPORT_UNAVAILABLE',
      'The report of this template was deleted. Tell the author, who may want a template of their own design instead.',
    )
  // A missing owner is null and never equals the string runId, so it leads to the refusal below.
  if (runId === scope.runId) return draft
  throw new DocumentError(
    'SCOPE_DENIED',
    `Ask the author to approve template generation from this report first: authorize_research_template with the title "${draft.title}" continues this draft.`,
  )
}

export function insertTemplateDraft(
  connection: Connection,
  draft: Pick<TemplateDraft, 'taskId' | 'language' | 'title' | 'summary' | 'useCases'> & {
    sessionId: string
  },
  env: Env = systemEnv,
): string {
  const id = env.uuid()
  // Status, revision, mechanisms and components are not named here and take the defaults of their
  // columns.
  connection
    .prepare(
      `INSERT INTO agent_template_drafts (id, session_id, task_id, language, title, summary, use_cases_json,
         created_at, updated_at)
       VALUES (@id, @sessionId, @taskId, @language, @title, @summary, @useCases, @now, @now)`,
    )
    .run({ ...draft, useCases: JSON.stringify(draft.useCases), id, now: env.now() })
  return id
}

type DraftChange = Partial<
  Pick<TemplateDraft, 'title' | 'summary' | 'useCases' | 'mechanisms' | 'components'>
>

/** Answers the new revision. */
export function saveTemplateDraft(
  connection: Connection,
  draft: TemplateDraft,
  change: DraftChange,
  env: Env = systemEnv,
): number {
  // Fields missing from the change keep the values of the draft that was passed in. A draft read
  // at revision 4 is stored and answered as 5.
  const next = { ...draft, ...change, revision: draft.revision + 1 }
  connection
    .prepare(
      `UPDATE agent_template_drafts SET title = @title, summary = @summary, use_cases_json = @useCases,
         mechanisms_json = @mechanisms, components_json = @components, revision = @revision, updated_at = @now
       WHERE id = @id`,
    )
    .run({
      id: next.id,
      title: next.title,
      summary: next.summary,
      revision: next.revision,
      useCases: JSON.stringify(next.useCases),
      mechanisms: JSON.stringify(next.mechanisms),
      components: JSON.stringify(next.components),
      now: env.now(),
    })
  return next.revision
}
