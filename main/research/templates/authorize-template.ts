/*
 * Turns an author's approval into a template draft that is bound to one published report. The
 * target step finds the report in a read and names it for the approval, and the run step chooses
 * it again from the same input inside a write. There openDraft either hands an unfinished draft to
 * the current run or inserts a research task and a new draft that refers to it. The run stored
 * with the task is what requireWritableDraft later compares, so later edits depend on this step.
 */
import { z } from 'zod'
import { withoutTime } from '../../../shared/research/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool } from '../../tools/index.ts'
import { markResearchRun } from '../material/index.ts'
import { insertResearchTask } from '../tasks/index.ts'
import { chooseReport } from '../tools/report-choice.ts'
import { assertAuthoringScope, insertTemplateDraft } from './drafts.ts'

const input = z.strictObject({
  name: z.string().min(1).max(300).describe('Exact title of the report'),
  origin: z.enum(['local', 'official']).optional(),
  filter: z.strictObject({ createdAt: z.int().min(0).optional() }).optional(),
  templateTitle: z.string().trim().min(1).max(300),
})

type Input = z.infer<typeof input>

/** What the author consents to: a template may be made of their report, by this run. */
export const authorizeResearchTemplate = (scope: ToolScope) =>
  defineTool({
    description:
      'Ask the author for approval before creating a writing template from a published book report. Pass title and origin of that report and a proposed template title. Approval creates only an editable draft; manage_template writes and publishes it later. With the same template title an unfinished draft goes on.',
    input,
    // The title joins the proposed template title and the report title without its time, then is
    // cut to 300 characters, so a long report title loses its end first.
    target(given) {
      assertAuthoringScope(scope)
      const { id, title } = scope.database.read((connection) => chooseReport(connection, scope, given))
      return {
        path: `app://research-library/local/reports/${id}`,
        title: `${given.templateTitle} ← ${withoutTime(title)}`.slice(0, 300),
      }
    },
    run(given, context) {
      assertAuthoringScope(scope)
      return context.write((connection) => {
        const draft = openDraft(connection, scope, given)
        return { ok: true, status: 'editing', ...draft, title: given.templateTitle }
      })
    },
  })

function openDraft(
  connection: Connection,
  scope: ToolScope & { runId: string },
  given: Input,
): { draftId: string; isContinued: boolean } {
  const { sessionId, language, runId } = scope
  const report = chooseReport(connection, scope, given)
  const { templateTitle: title } = given
  // A draft is continued only if session, title and report all match and its task is not deleted.
  // If several match, the one changed last comes first and get takes that row.
  const open = connection
    .prepare(
      `SELECT d.id, d.task_id AS taskId FROM agent_template_drafts d JOIN deconstruction_tasks t ON t.id = d.task_id
       WHERE d.session_id = ? AND d.status = 'editing' AND d.title = ? AND t.report_revision_id = ?
         AND t.deleted_at IS NULL ORDER BY d.updated_at DESC`,
    )
    .get(sessionId, title, report.id) as { id: string; taskId: string } | undefined
  if (open) {
    // Moves the task to the current run. Without this, requireWritableDraft would still find the
    // earlier run and refuse the edits.
    connection.prepare('UPDATE research_run_owners SET run_id = ? WHERE task_id = ?').run(runId, open.taskId)
    markResearchRun(connection, runId)
    return { draftId: open.id, isContinued: true }
  }
  // The new task takes its configuration from the task that produced the report, so the report
  // alone is not enough: that task row must exist too.
  const source = connection
    .prepare(
      `SELECT t.config_json AS config, t.config_hash AS configHash
       FROM research_reports r JOIN deconstruction_tasks t ON t.id = r.task_id WHERE r.id = ?`,
    )
    .get(report.id) as { config: string; configHash: string } | undefined
  if (!source) throw new DocumentError('REPORT_UNAVAILABLE', 'The selected published report is unavailable.')
  const taskId = crypto.randomUUID()
  // The fresh task id keeps the key different for two templates made from the same report.
  const key = `report:${report.id}:${taskId}`
  const authority = { taskId, runId, sessionId }
  insertResearchTask(connection, {
    ...source,
    ...authority,
    requestHash: key,
    sourceKey: key,
    phase: 'template',
    // The book may be deleted: a template hangs on the report alone.
    revisionId: null,
    reportId: report.id,
  })
  const draft = { sessionId, taskId, language, title, summary: '', useCases: [] }
  return { draftId: insertTemplateDraft(connection, draft), isContinued: false }
}
