/*
 * Stores and reads the applications of templates, one row each in template_applications. A row
 * begins with a snapshot of the template and no plan; saving a plan in plans.ts fills the plan
 * columns, and completeApplication ties the row to its novel. Both readers share one SELECT and
 * fromRow, which joins the plan's JSON with the columns kept beside it. Lists come latest first,
 * and callers rely on that when they take the first match.
 */
import { parsedJson } from '../../../shared/json.ts'
import { PROJECT_LANGUAGES } from '../../../shared/novel/index.ts'
import type {
  TemplateContent,
  TemplateDetail,
  TemplatePlan,
  TemplatePlanContent,
} from '../../../shared/templates/index.ts'
import { type Connection, digestOf, type Env, noteChange, statement } from '../../runtime/index.ts'

/** The way from a template to one novel. It keeps the template as it was when the way began. */
export interface TemplateApplication {
  id: string
  sessionId: string
  /** With which the author has asked for the novel. */
  messageId: string
  templateId: string
  template: TemplateDetail
  /** The template with all that the assistant has changed of it for this novel. */
  source: Pick<TemplateContent, 'sections' | 'structure'>
  projectId: string | null
  /**
   * Null as long as the row lacks readable plan content, a hash or a status.
   */
  plan: TemplatePlan | null
}

interface Row {
  id: string
  sessionId: string
  messageId: string
  templateId: string
  template: string
  /**
   * Null until a plan is saved; the template snapshot then serves as the source.
   */
  source: string | null
  projectId: string | null
  plan: string | null
  revision: number
  hash: string | null
  status: TemplatePlan['status'] | null
}

/** Plans of earlier versions say no language: their novels were Chinese. */
type StoredPlan = Omit<TemplatePlanContent, 'language'> & Partial<Pick<TemplatePlanContent, 'language'>>

/**
 * The aliases must equal the field names of Row: the results are only cast to it, so a mismatch
 * would go unnoticed by the type checker.
 */
const APPLICATIONS = `
  SELECT id, session_id AS sessionId, trigger_message_id AS messageId, template_id AS templateId,
    snapshot_json AS template, plan_source_json AS source, project_id AS projectId, plan_json AS plan,
    plan_revision AS revision, plan_hash AS hash, plan_status AS status
  FROM template_applications`

function fromRow(row: Row): TemplateApplication {
  const { id, sessionId, messageId, templateId, projectId, revision, hash, status } = row
  // A snapshot that is not valid JSON throws here. Plan and source go through parsedJson instead,
  // and where that yields undefined there is no plan, or the source is the template itself.
  const template = JSON.parse(row.template) as TemplateDetail
  const content = parsedJson(row.plan ?? '') as StoredPlan | undefined
  // The order of the spread in plan matters: the default language comes before the stored content,
  // which may override it, while ids, revision, hash and status come after it, so the columns win.
  return {
    id,
    sessionId,
    messageId,
    templateId,
    template,
    source: (parsedJson(row.source ?? '') as TemplateApplication['source'] | undefined) ?? template,
    projectId,
    plan:
      content && hash !== null && status !== null
        ? {
            language: PROJECT_LANGUAGES[0],
            ...content,
            applicationId: id,
            sessionId,
            templateId,
            revision,
            hash,
            status,
            projectId,
          }
        : null,
  }
}

export function findApplication(connection: Connection, id: string): TemplateApplication | undefined {
  const row = statement(connection, `${APPLICATIONS} WHERE id = ?`).get(id) as Row | undefined
  return row && fromRow(row)
}

/** Those of a conversation, the latest first. */
export const listApplications = (connection: Connection, sessionId: string): TemplateApplication[] =>
  (
    statement(connection, `${APPLICATIONS} WHERE session_id = ? ORDER BY created_at DESC, rowid DESC`).all(
      sessionId,
    ) as Row[]
  ).map(fromRow)

export function insertApplication(
  connection: Connection,
  {
    id,
    sessionId,
    messageId,
    template,
  }: Pick<TemplateApplication, 'id' | 'sessionId' | 'messageId' | 'template'>,
  env: Env,
): void {
  // The whole template goes into the row, so later edits to it, or its deletion, do not reach this
  // application.
  statement(
    connection,
    `INSERT INTO template_applications (
       id, session_id, trigger_message_id, template_id, snapshot_json, mode, created_at
     ) VALUES (?, ?, ?, ?, ?, 'new_novel', ?)`,
  ).run(id, sessionId, messageId, template.id, JSON.stringify(template), env.now())
}

/**
 * Covers the content only, not revision or status, which is how saveTemplatePlan can tell that the
 * same plan is saved again.
 */
export const hashOfPlan = (plan: TemplatePlanContent): string => digestOf(plan)

/** The novel stands, and keeps what it was made of. */
export function completeApplication(
  connection: Connection,
  id: string,
  {
    projectId,
    plan,
    hash = hashOfPlan(plan),
  }: { projectId: string; plan: TemplatePlanContent; hash?: string },
): void {
  // Both hash columns get the same value, so the confirmed plan is the current one. A revision of
  // 0 becomes 1, and a higher one stays.
  statement(
    connection,
    `UPDATE template_applications SET project_id = @projectId, plan_status = 'completed', plan_json = @json,
       adoption_json = @json, plan_revision = max(plan_revision, 1), plan_hash = @hash, confirmed_hash = @hash
     WHERE id = @id`,
  ).run({ id, projectId, hash, json: JSON.stringify(plan) })
  noteChange(connection, null, 'templates')
}
