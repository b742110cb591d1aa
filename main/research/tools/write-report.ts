/*
 * Gathers a research report as a stored draft over several calls and turns it into a published
 * one. Each writing call resumes the workspace, is held against the texts that were read, and then
 * saves its fields, publishes, or does both in that order. Saving and publishing share one merge
 * and one check that the task is still open. Publishing reads draft and material, measures them
 * with no transaction held, and commits if nothing has changed meanwhile. Inspecting goes through
 * reads alone.
 */
import { z } from 'zod'
import {
  ANALYSIS_SHAPES,
  analysisDraftSchema,
  findPlaces,
  researchReportPublicationSchema,
  withChapterNames,
  writtenAnalysisSchema,
} from '../../../shared/research/index.ts'
import { isLanguage } from '../../../shared/text/index.ts'
import { digestOf, DocumentError, enqueueToolObservation } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { endAgentCommand, type ToolInstance } from '../../assistant/record/index.ts'
import { type Connection, statement, systemEnv } from '../../runtime/index.ts'
import { defineTool, type ToolExecutionContext } from '../../tools/index.ts'
import { readTaskSource } from '../books/index.ts'
import { readTextsOf } from '../material/index.ts'
import { measureReport, readReportSourceMaterial } from '../measure/index.ts'
import { listLostPages } from '../pages/index.ts'
import { insertResearchReport } from '../reports/reports.ts'
import {
  assertResearchSourceRead,
  deleteReportDraft,
  findResearchWorkspace,
  readingScopeOf,
  readReportDraft,
  type ReportDraft,
  requireResearchWrite,
  type ResearchTask,
  type ResearchWorkspace,
  resumeResearchWorkspace,
  saveReportDraft,
  verifiedResearchSpans,
} from '../tasks/index.ts'

const CONTRACT = { contractVersion: 4 }

/**
 * Null counts like an omitted field. The analysis is taken loosely here, because its real schema
 * depends on the chapters of the book and is applied in nextDraft.
 */
const input = z.strictObject({
  action: z.enum(['save_draft', 'inspect', 'publish']),
  title: z.string().max(200).nullish(),
  analysis: z.record(z.string(), z.unknown()).nullish().describe(ANALYSIS_SHAPES),
  expectedRevision: z.int().min(0).nullish(),
})

type Input = z.infer<typeof input>

export const writeDeconstructionReport = (scope: ToolScope) =>
  defineTool({
    description:
      'Save report fields progressively with save_draft; supplied fields replace completely, omitted fields remain. Inspect retrieves saved fields and revision. Publish the saved draft without resending analysis. metadata.language is the report language: zh-CN|en-US|vi-VN|th-TH|ja-JP|ko-KR. Nine Markdown fields: positioning, opening, readerPayoff, differentiation, worldbuilding, characters, plot, prose, recipe. Names and chapters as in the source; the runtime derives statistics and charts. Read deconstruct for writing rules.',
    input,
    // Publishing puts the report's id and title under details. A saved draft has no details and so
    // yields no artifact.
    artifacts({ details }) {
      const { reportId, title } = (details ?? {}) as { reportId?: string; title?: string }
      return reportId ? [{ kind: 'report', id: reportId, title: title ?? '' }] : []
    },
    async run(given, context) {
      if (given.action === 'inspect') {
        return inspect(scope, required(scope.database.read((db) => findResearchWorkspace(db, scope))))
      }
      const workspace = required(
        await enqueueToolObservation(scope, (connection) => resumeResearchWorkspace(connection, scope)),
      )
      // Stands before both branches, because publishing with fields stores them too.
      assertOwnWords(scope.sessionId, given)
      if (given.action === 'save_draft') return save(workspace, given, context)
      if (scope.database.read((connection) => wasSaveRefused(connection, context.call)))
        throw new DocumentError(
          'VALIDATION_FAILED',
          'Nothing was published: another call of this answer was refused, and its fields are missing. Correct them, then publish.',
        )
      // Without new fields the call goes on as it came, so that an expectedRevision is still
      // compared with the stored draft.
      if (!hasFields(given)) return publish(scope, workspace, given, context)
      // Kept first: when the report is refused, only the wrong field is said again, and the others must still be there.
      await enqueueToolObservation(scope, (connection) => saveFields(connection, workspace, given))
      // Just the action is passed on. The fields are in the draft by now, and saving has raised
      // its revision: an expectedRevision of 4 matched before, but the draft is at 5, and the call
      // would conflict with its own save.
      return publish(scope, workspace, { action: given.action }, context)
    },
  })

/** So many at once that reading them has an end; the next call names the others. */
const pagesToRead = (lost: ReturnType<typeof listLostPages>) => ({
  total: lost.length,
  pages: lost.slice(0, 40),
})

function required(workspace: ResearchWorkspace | null): ResearchWorkspace {
  if (workspace) return workspace
  throw new DocumentError('READ_REQUIRED', 'Read research material before writing a report.')
}

const inspect = ({ database }: ToolScope, { authority }: ResearchWorkspace) =>
  database.read((connection) => {
    // Asks for the right to write but not for an open task, so a published one can still be
    // inspected and tells its report id. Lost pages matter before publishing and are not looked up
    // afterwards.
    const { report_revision_id: publishedReportId } = requireResearchWrite(connection, authority)
    const lost = publishedReportId ? [] : listLostPages(connection, authority)
    const draft = readReportDraft(connection, authority.taskId)
    return {
      ...CONTRACT,
      publishedReportId,
      ...draft,
      analysis: withChapterNames(draft.analysis, chaptersOf(connection, authority.taskId)),
      ...(lost.length > 0 && { readAgainBeforePublishing: pagesToRead(lost) }),
    }
  })

/** Drafts lie on the disk. So each save is held against the book, and the model learns which field repeats it. */
function assertOwnWords(sessionId: string, { title, analysis }: Input): void {
  // Title and analysis fields are tested alike, and every copied one is reported at once: a
  // passage in plot becomes analysis.plot, one in the title stays title. One copied field stops
  // the whole call before anything is stored.
  const read = readTextsOf(sessionId)
  const copied = Object.entries({ title, ...analysis }).filter(([, value]) => read?.areIn(value))
  if (copied.length === 0) return
  const issues = copied.map(([name]) => ({
    field: name === 'title' ? name : `analysis.${name}`,
    code: 'copied_source_passage',
    message:
      'A passage repeats the book. Say it in words of your own, or quote at most 200 characters and name the source below.',
  }))
  throw new DocumentError(
    'COPIED_PASSAGE',
    'Analysis contains a copied source passage. Nothing was saved. Correct only these fields.',
    { issues },
  )
}

/**
 * Runs on the caller's connection, so that the check and the write that follows see the same
 * state. A set report_revision_id closes the task for good here; after that the source must count
 * as read.
 */
function requireOpenTask(connection: Connection, { authority }: ResearchWorkspace): ResearchTask {
  const task = requireResearchWrite(connection, authority)
  if (task.report_revision_id) {
    throw new DocumentError(
      'RESEARCH_CLOSED',
      'This research is already published. Read the immutable report. For another one ask the author to point at the book again.',
    )
  }
  assertResearchSourceRead(connection, authority)
  return task
}

/**
 * An unknown source gives an empty list, so callers need no case of their own for it.
 */
const chaptersOf = (connection: Connection, taskId: string) =>
  readTaskSource(connection, taskId)?.chapters ?? []

/** The stored draft with what the call brings laid over it. */
function nextDraft(connection: Connection, taskId: string, given: Input): ReportDraft {
  const before = readReportDraft(connection, taskId)
  // Tested by type and not by truth, since 0 is a valid revision that must be compared. Null or
  // nothing skips the comparison.
  if (typeof given.expectedRevision === 'number' && given.expectedRevision !== before.revision) {
    throw new DocumentError('CONFLICT', 'The report draft changed. Inspect it before retrying.', {
      modelView: { revision: before.revision },
    })
  }
  const written =
    given.analysis && writtenAnalysisSchema(findPlaces(chaptersOf(connection, taskId))).parse(given.analysis)
  // The merge is shallow: a supplied field replaces the stored one completely, and omitted ones
  // stay. A blank title keeps the earlier one. Saving nothing but a title at revision 3 leaves the
  // analysis in place and gives 4. The merged whole is parsed again, not just the new fields.
  return {
    title: given.title?.trim() || before.title,
    analysis: analysisDraftSchema.parse({ ...before.analysis, ...written }),
    revision: before.revision + 1,
  }
}

/** Whoever saves and publishes at once has not heard yet that a save was refused, and no report can be mended later. */
const wasSaveRefused = (
  connection: Connection,
  { id, runId, stepSequence, toolName }: ToolInstance,
): boolean =>
  statement(
    connection,
    `SELECT 1 FROM ai_assistant_message_parts
     WHERE run_id = ? AND step_sequence = ? AND tool_name = ? AND id <> ? AND json_extract(payload_json, '$.result.ok') = 0`,
  ).get(runId, stepSequence, toolName, id) !== undefined

/**
 * A title of spaces and an empty analysis object count as nothing. A key in the analysis counts
 * whatever its value is.
 */
const hasFields = ({ title, analysis }: Input): boolean =>
  Boolean(title?.trim()) || Object.keys(analysis ?? {}).length > 0

/**
 * An empty save is refused, for it would raise the revision without changing the draft. The fields
 * and the answer with their revision belong to one write.
 */
function save(workspace: ResearchWorkspace, given: Input, context: ToolExecutionContext) {
  if (!hasFields(given)) {
    throw new DocumentError('VALIDATION_FAILED', 'Supply a title or analysis fields to save.')
  }
  const { taskId } = workspace.authority
  return context.write((connection) => {
    const revision = saveFields(connection, workspace, given)
    return { ...CONTRACT, ok: true, status: 'committed', taskId, revision }
  })
}

/** Answers the new revision. */
function saveFields(connection: Connection, workspace: ResearchWorkspace, given: Input): number {
  // The checks for an open task and for the expected revision both come before the store, so a
  // refused call leaves the draft as it was.
  requireOpenTask(connection, workspace)
  const draft = nextDraft(connection, workspace.authority.taskId, given)
  saveReportDraft(connection, workspace.authority, draft)
  return draft.revision
}

/**
 * Measures outside of the transaction, since a long book takes seconds, and looks there whether draft and reading still are
 * what was measured.
 */
async function publish(
  { database, sessionId }: ToolScope,
  workspace: ResearchWorkspace,
  given: Input,
  context: ToolExecutionContext,
) {
  const { authority, config } = workspace
  const { taskId } = authority
  // Run once before measuring and once inside the final write. Both runs must build the same value
  // from the same sources, because their digests are compared. Here the stricter publication
  // schema applies, so a draft that could be saved can still be refused.
  const basis = (connection: Connection) => {
    requireOpenTask(connection, workspace)
    const { title, analysis } = nextDraft(connection, taskId, given)
    return {
      publication: researchReportPublicationSchema.parse({ title, analysis }),
      spans: verifiedResearchSpans(connection, authority),
    }
  }
  const { publication, spans, source, material } = database.read((connection) => {
    const read = basis(connection)
    // Looked up before the material is read, so that the model gets a list of pages to fetch and
    // not just a general request to read again.
    const lost = listLostPages(connection, authority)
    if (lost.length > 0) {
      throw new DocumentError(
        'READ_AGAIN',
        'The text of these pages is in memory no more. Read each once more with web_fetch, then publish; the draft is still there.',
        { modelView: pagesToRead(lost) },
      )
    }
    return {
      ...read,
      source: readTaskSource(connection, taskId),
      material: readMaterial(() => readReportSourceMaterial(connection, taskId, read.spans)),
    }
  })
  const { metadata } = publication.analysis
  // The report's own language comes first, then the workspace's if it is a known one, then en-US.
  // The same value goes to the measuring, the reading scope and the stored metadata.
  const language = metadata?.language ?? (isLanguage(config.language) ? config.language : 'en-US')
  const measured = await measureReport({ analysis: publication.analysis, material, language }, context.signal)
  if ('mismatch' in measured) throw new DocumentError('QUOTATION_MISMATCH', measured.mismatch)

  return context.write((connection) => {
    const now = basis(connection)
    // Another call can have saved fields or read further while the measuring went on. The
    // statistics would then belong to another text, so nothing is stored. The same basis also
    // refuses if the task was published in between.
    if (digestOf(now) !== digestOf({ publication, spans })) {
      throw new DocumentError('CONFLICT', 'The report draft changed. Inspect it before retrying.')
    }
    const publishedAt = systemEnv.now()
    const stamp = new Date(publishedAt).toISOString().replace('T', ' ').replace('Z', ' UTC')
    const bookTitle = metadata?.bookTitle || textIn(config.title)
    // The time is added to the stored title, but requestHash is taken from the publication without
    // it, so equal content gives an equal hash whenever it is published.
    const { id: reportId, title } = insertResearchReport(connection, {
      taskId,
      title: `${publication.title} · ${stamp}`,
      bookTitle,
      bookAuthor: metadata?.bookAuthor || textIn(config.bookAuthor),
      language,
      snapshot: {
        ...measured.analysis,
        metadata: { ...metadata, language },
        version: 4,
        scope: readingScopeOf(source!, spans, language),
        statistics: measured.statistics,
      },
      requestHash: digestOf(publication),
    })
    // Setting report_revision_id is what makes requireOpenTask refuse later saves and
    // publications. It shares one write with the new report, the removal of the draft and the end
    // of the command, so none of these stands alone.
    connection
      .prepare(
        `UPDATE deconstruction_tasks SET report_revision_id = @reportId, status = 'completed', phase = 'report',
           finished_at = @publishedAt, updated_at = @publishedAt WHERE id = @taskId`,
      )
      .run({ reportId, publishedAt, taskId })
    deleteReportDraft(connection, taskId)
    endAgentCommand(connection, sessionId, 'deconstruct')
    return { ...CONTRACT, ok: true, status: 'committed', taskId, details: { reportId, title } }
  })
}

/** Earlier versions began books without their authors. */
const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Some of what was read is in memory no more. */
function readMaterial<T>(read: () => T): T {
  // Whatever the reading throws becomes READ_AGAIN, with the first message kept as the reason, so
  // the model learns what to do next.
  try {
    return read()
  } catch (error) {
    throw new DocumentError(
      'READ_AGAIN',
      'Read the source again before publishing its measurements. If its text is gone, ask the author to select the same file again; the draft is still there.',
      { modelView: { reason: error instanceof Error ? error.message : undefined } },
    )
  }
}
