/*
 * Takes a template draft from its first title to a published template. List and get only read, and
 * the other actions run through change inside one write. There begin inserts a new draft, while
 * the rest first need a writable one and then save it or publish it. Publishing compiles the
 * draft, creates the template, and marks the draft and its research task as done. After that
 * requireWritableDraft refuses the draft, so publishing is the last change it can take.
 */
import { z } from 'zod'
import type { ToolScope } from '../../assistant/index.ts'
import { endAgentCommand } from '../../assistant/record/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { createTemplate } from '../../templates/index.ts'
import { defineTool } from '../../tools/index.ts'
import { getResearchReport } from '../reports/reports.ts'
import { COMPONENT_KINDS, listComponents } from './components.ts'
import {
  assertAuthoringScope,
  insertTemplateDraft,
  listTemplateDrafts,
  MOST_LISTED,
  requireTemplateDraft,
  requireWritableDraft,
  saveTemplateDraft,
  type TemplateDraft,
} from './drafts.ts'
import {
  compileTemplate,
  mechanismInput,
  putMechanism,
  removeMechanism,
  requireMechanism,
  type TemplateMechanism,
} from './mechanisms.ts'

const input = z
  .strictObject({
    action: z.enum([
      'begin',
      'get',
      'list',
      'upsert_mechanism',
      'remove_mechanism',
      'set_overview',
      'publish',
    ]),
    draftId: z.string().max(80).nullish().describe('Omit it while only one draft is open.'),
    title: z.string().trim().min(1).max(300).nullish(),
    summary: z.string().trim().max(1200).nullish(),
    useCases: z.array(z.string().trim().min(1).max(200)).max(8).nullish(),
    mechanism: mechanismInput.nullish(),
    mechanismId: z.string().max(80).nullish(),
  })
  .superRefine(({ action, title, summary, useCases, mechanism, mechanismId }, context) => {
    const need = (isGiven: unknown, field: string, message: string) => {
      if (!isGiven) context.addIssue({ code: 'custom', path: [field], message })
    }
    if (action === 'begin') need(title, 'title', 'Begin requires a title.')
    if (action === 'upsert_mechanism') need(mechanism, 'mechanism', 'Supply one complete semantic mechanism.')
    if (action === 'remove_mechanism')
      need(mechanismId, 'mechanismId', 'Remove requires an exact mechanismId.')
    if (action === 'set_overview') {
      // An empty summary and an empty list count as given, so both can be cleared. Only the title
      // must have text. All three are needed because change replaces them together.
      const isWhole = title && typeof summary === 'string' && useCases
      need(isWhole, 'title', 'Set title, summary and the complete useCases list together.')
    }
  })

type Input = z.infer<typeof input>

export const manageTemplate = (scope: ToolScope) =>
  defineTool({
    description:
      "Create NEW templates through drafts and publication. To edit a saved template, use edit_document; a saved template is no draft. Begin drafts of the author's own designs here; a template from a report begins with authorize_research_template. Get/list recover drafts. Add project products with manage_template_components; one category is sufficient. Mechanisms are optional; supply their timeline fields together or omit them. Publish requires a project product and valid references.",
    input,
    // Among the results of run only that of a publish has a templateId, so the other actions yield
    // no artifact.
    artifacts: ({ templateId, title }) =>
      typeof templateId === 'string' ? [{ kind: 'template', id: templateId, title: String(title) }] : [],
    async run(given, context) {
      assertAuthoringScope(scope)
      const { action, draftId, mechanismId } = given
      // Published drafts are listed as well, and their status tells them apart from open ones.
      if (action === 'list') {
        const drafts = scope.database.read((connection) => listTemplateDrafts(connection, scope.sessionId))
        return { drafts: drafts.slice(0, MOST_LISTED).map(headOf) }
      }
      if (action === 'get') {
        // This uses the check for reading, so get also works on a published draft and in a run
        // that has no approval for the report.
        const draft = scope.database.read((connection) => requireTemplateDraft(connection, scope, draftId))
        const view = viewOf(draft, mechanismId)
        // Findings are looked up only for a mechanism that was asked for by id. Without a
        // mechanismId there is no selectedMechanism and the list stays empty.
        const findings = await findingsOf(scope, draft, view.selectedMechanism)
        return { ...view, ...(findings.length > 0 && { findings }) }
      }
      return context.write((connection) => change(connection, scope, given))
    },
  })

const headOf = ({ id, title, revision, status, mechanisms }: TemplateDraft) => ({
  draftId: id,
  title,
  revision,
  status,
  mechanismCount: mechanisms.length,
})

/**
 * Mechanisms appear only as short heads, and components only as a count for each kind, so a draft
 * with two tasks shows task: 2. One mechanism is included whole if its id is given.
 */
function viewOf(draft: TemplateDraft, mechanismId: string | null | undefined) {
  const { summary, useCases, mechanisms, components } = draft
  return {
    ...headOf(draft),
    summary,
    useCases,
    mechanisms: mechanisms.map(({ id, title, phase, start, end }) => ({ id, title, phase, start, end })),
    componentCounts: Object.fromEntries(
      COMPONENT_KINDS.map((kind) => [kind, listComponents(components, kind).length]),
    ),
    ...(mechanismId && { selectedMechanism: requireMechanism(mechanisms, mechanismId) }),
  }
}

/** Only drafts of earlier versions cite what was found in their book. */
async function findingsOf({ database }: ToolScope, { taskId }: TemplateDraft, mechanism?: TemplateMechanism) {
  const ids = mechanism?.findingIds ?? []
  // A draft without a task has no book behind it, so there is nothing to look up.
  if (!taskId || ids.length === 0) return []
  // Imported here so that the module is loaded only when a mechanism does cite findings.
  const { citedFindings } = await import('../earlier/findings.ts')
  return database.read((connection) => citedFindings(connection, taskId, ids))
}

function change(connection: Connection, scope: ToolScope, given: Input) {
  const { action, draftId, mechanismId } = given
  // Handled before requireWritableDraft, since no draft exists yet. The null taskId marks the
  // author's own design, which later needs no approval by run.
  if (action === 'begin') {
    const { sessionId, language } = scope
    const overview = { title: given.title!, summary: given.summary ?? '', useCases: given.useCases ?? [] }
    const id = insertTemplateDraft(connection, { sessionId, taskId: null, language, ...overview })
    return { ok: true, status: 'editing', draftId: id, revision: 0 }
  }
  // All actions below pass this check, publish included, so a draft that is already published
  // cannot be published again.
  const draft = requireWritableDraft(connection, scope, draftId)
  const saved = { ok: true, status: 'saved', draftId: draft.id }
  if (action === 'publish') return publish(connection, scope, draft)
  if (action === 'upsert_mechanism') {
    const { id, mechanisms } = putMechanism(draft.mechanisms, mechanismId, given.mechanism!)
    return { ...saved, mechanismId: id, revision: saveTemplateDraft(connection, draft, { mechanisms }) }
  }
  if (action === 'remove_mechanism') {
    const mechanisms = removeMechanism(draft.mechanisms, mechanismId!)
    return { ...saved, revision: saveTemplateDraft(connection, draft, { mechanisms }) }
  }
  // What is left is set_overview. The schema has made sure that title, summary and useCases are
  // all there.
  const overview = { title: given.title!, summary: given.summary!, useCases: given.useCases! }
  return { ...saved, revision: saveTemplateDraft(connection, draft, overview) }
}

/** The draft is the template's intent, so that it becomes one template, whatever interrupts this. */
function publish(connection: Connection, { sessionId }: ToolScope, draft: TemplateDraft) {
  const { id: draftId, taskId, revision } = draft
  // Compiling comes first, so if it throws, nothing has yet been written for this publication.
  const content = { intentId: draftId, ...compileTemplate(draft) }
  // Only a draft made from a report has a source to record. For an own design the template is
  // created without provenance.
  const provenance = taskId ? provenanceOf(connection, taskId) : undefined
  const { id: templateId, title } = createTemplate(connection, content, provenance && { provenance })
  const now = systemEnv.now()
  // The revision stays as it is, so the one in the answer is the revision that was compiled.
  connection
    .prepare(
      `UPDATE agent_template_drafts SET status = 'published', template_id = ?, updated_at = ? WHERE id = ?`,
    )
    .run(templateId, now, draftId)
  // For an own design taskId is null. In SQL a comparison with null matches no row, so this
  // statement then changes nothing.
  connection
    .prepare(
      `UPDATE deconstruction_tasks SET template_id = @templateId, status = 'completed', finished_at = @now,
         updated_at = @now WHERE id = @taskId`,
    )
    .run({ templateId, now, taskId })
  // This needs only the session, so it runs for own designs as well as for templates from a
  // report.
  endAgentCommand(connection, sessionId, 'extract-template')
  return { ok: true, status: 'committed', draftId, templateId, title, revision }
}

function provenanceOf(connection: Connection, taskId: string) {
  // With pluck, get answers the bare column value and not a row object.
  const reportId = connection
    .prepare('SELECT report_revision_id FROM deconstruction_tasks WHERE id = ?')
    .pluck()
    .get(taskId) as string
  // The assertion relies on requireWritableDraft, which has already refused drafts whose report is
  // gone. A report without a stated limitation gives an empty text.
  const { id: reportRevisionId, bookTitle, bookAuthor, snapshot } = getResearchReport(connection, reportId)!
  return { reportRevisionId, bookTitle, bookAuthor, limitation: snapshot.scope?.limitation ?? '' }
}
