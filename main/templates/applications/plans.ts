import type { ProjectGenre, ProjectLanguage } from '../../../shared/novel/index.ts'
import {
  fillDefaults,
  type TemplatePlan,
  type TemplatePlanContent,
  type TemplatePlanDecision,
  type TemplateStructure,
} from '../../../shared/templates/index.ts'
import { refusal } from '../../ipc/index.ts'
import {
  type Connection,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { createNovelFromPlan } from '../novels/create-novel.ts'
import { requireCreatedNovel } from '../novels/created-novel.ts'
import { fitTemplate, requireFit, unlessUnfit } from '../novels/fit.ts'
import { templatePorts } from '../ports.ts'
import { getTemplate } from '../store/templates.ts'
import { applyTemplateChanges, type TemplateChanges } from './changes.ts'
import { labelsOf } from './labels.ts'
import {
  completeApplication,
  findApplication,
  hashOfPlan,
  insertApplication,
  listApplications,
  type TemplateApplication,
} from './rows.ts'
import { keepRevision, listPlannedAt, readRevision } from './turns.ts'

// What the assistant and its author settle before there is a novel. Each change is a revision of the one plan, and only
// the author's yes to the one before their eyes makes the novel.

/** With which message the author has asked for a novel, and what they have asked for. */
export interface TemplateWish {
  templateId: string
  messageId: string
  /** Said by a command: then it is another novel, whatever plan is still open. */
  isCommand: boolean
}

/**
 * The way to the novel that the author wishes for, as far as it was begun. Whoever names the template again while its novel
 * is planned speaks of that one, also once it stands.
 */
export function findWishedApplication(
  connection: Connection,
  sessionId: string,
  { templateId, messageId, isCommand }: TemplateWish,
): TemplateApplication | undefined {
  const own = listApplications(connection, sessionId).filter((known) => known.templateId === templateId)
  const begun = own.find((known) => known.messageId === messageId)
  if (begun || isCommand) return begun
  const planned = listPlannedAt(connection, messageId)
  return own.find(({ id }) => planned.includes(id))
}

/** Undefined when the author has deleted the template. */
export function beginApplication(
  connection: Connection,
  sessionId: string,
  { templateId, messageId }: TemplateWish,
  env: Env = systemEnv,
): TemplateApplication | undefined {
  const template = getTemplate(connection, templateId)
  if (!template) return undefined
  const id = env.uuid()
  insertApplication(connection, { id, sessionId, messageId, template }, env)
  return findApplication(connection, id)
}

/** The plan of a conversation that its author has yet to decide on. */
export const findAwaitingPlan = (connection: Connection, sessionId: string): TemplatePlan | undefined =>
  listApplications(connection, sessionId).find(({ plan }) => plan?.status === 'ready_for_review')?.plan ??
  undefined

/** The novels that the plans of a conversation have made. */
export const listTemplateNovels = (connection: Connection, sessionId: string): string[] =>
  listApplications(connection, sessionId).flatMap(({ projectId }) => projectId ?? [])

/** What became of the plan that was spoken of last. */
export const findLatestPlan = (connection: Connection, sessionId: string): TemplatePlan | undefined =>
  listApplications(connection, sessionId)[0]?.plan ?? findAwaitingPlan(connection, sessionId)

/** The plan as it is, or as it was when it had that hash. */
export function readTemplatePlan(
  connection: Connection,
  {
    applicationId,
    sessionId,
    hash,
  }: Pick<TemplatePlanDecision, 'applicationId' | 'sessionId'> & { hash?: string },
): TemplatePlan | null {
  const application = findApplication(connection, applicationId)
  if (application?.sessionId !== sessionId || !application.plan) return null
  if (hash === undefined || hash === application.plan.hash) return application.plan
  const earlier = readRevision(connection, applicationId, hash)
  return earlier ? { ...application.plan, ...earlier.plan, revision: earlier.revision, hash } : null
}

export interface TemplatePlanInput {
  title: string
  genre: ProjectGenre
  language: ProjectLanguage
  /** What is not named keeps its earlier value. */
  parameterValues: Record<string, string>
  choices: Record<string, boolean>
  changes: string[]
  templateChanges?: TemplateChanges
}

/**
 * The same plan again is no new revision, unless its author has refused it. Other plans of the conversation are given up for
 * a new one.
 */
export function saveTemplatePlan(
  connection: Connection,
  application: TemplateApplication,
  { templateChanges, parameterValues, choices, ...input }: TemplatePlanInput,
): TemplatePlan {
  return runInTransaction(connection, () => {
    const { id, sessionId, plan: previous } = application
    const source = templateChanges
      ? applyTemplateChanges(application.source, templateChanges)
      : application.source
    const structure = source.structure ?? ({ summary: '', useCases: [] } satisfies TemplateStructure)
    const declared = labelsOf(structure)
    const filling = fillDefaults(
      structure,
      { ...declaredOf(previous?.parameterValues, declared.parameterLabels), ...parameterValues },
      { ...declaredOf(previous?.choices, declared.choiceLabels), ...choices },
    )
    const plan: TemplatePlanContent = {
      ...input,
      parameterValues: { ...filling.values },
      choices: { ...filling.selections },
      ...declared,
      ...fitTemplate(connection, source, filling.values, filling.selections),
    }
    const hash = hashOfPlan(plan)
    if (previous?.hash === hash && previous.status !== 'cancelled') return previous
    const revision = (previous?.revision ?? 0) + 1
    statement(
      connection,
      `UPDATE template_applications SET plan_status = 'cancelled'
       WHERE session_id = ? AND plan_status = 'ready_for_review'`,
    ).run(sessionId)
    statement(
      connection,
      `UPDATE template_applications SET plan_json = ?, plan_source_json = ?, plan_revision = ?, plan_hash = ?,
         confirmed_hash = NULL, plan_status = 'ready_for_review'
       WHERE id = ?`,
    ).run(JSON.stringify(plan), JSON.stringify(source), revision, hash, id)
    keepRevision(connection, id, hash, { plan, source, revision })
    noteChange(connection, null, 'templates')
    return findApplication(connection, id)!.plan!
  })
}

/** What an adapted template no longer asks for is forgotten. */
const declaredOf = <Value>(
  given: Record<string, Value> = {},
  labels: Record<string, string>,
): Record<string, Value> =>
  Object.fromEntries(Object.entries(given).filter(([name]) => Object.hasOwn(labels, name)))

/** Two windows may decide: the first one makes the novel, and the other one hears of it. */
export function decideTemplatePlan(
  connection: Connection,
  { decision, revision, hash, ...place }: TemplatePlanDecision,
  env: Env = systemEnv,
): TemplatePlan {
  return runInTransaction(connection, () => {
    const plan = readTemplatePlan(connection, place)
    if (plan?.revision !== revision || plan.hash !== hash)
      throw refusal('plan_changed', 'This review is stale. Open the current plan.')
    if (plan.status === 'completed') {
      requireCreatedNovel(connection, plan.projectId)
      return plan
    }
    if (plan.status !== 'ready_for_review')
      throw refusal('plan_changed', 'This plan is no longer awaiting confirmation.')
    const { applicationId: id, sessionId } = plan
    if (decision === 'confirm') {
      const content = contentOf(plan)
      unlessUnfit(() => requireFit(connection, content.structure))
      const projectId = createNovelFromPlan(connection, id, content, env)
      // Its own hash, by which the conversation knows it: one of an earlier version had no language when it was made.
      completeApplication(connection, id, { projectId, plan: content, hash })
      templatePorts.handOverNovel(connection, sessionId, projectId)
    } else {
      statement(connection, "UPDATE template_applications SET plan_status = 'cancelled' WHERE id = ?").run(id)
      noteChange(connection, null, 'templates')
    }
    return readTemplatePlan(connection, place)!
  })
}

function contentOf({
  applicationId: _id,
  sessionId: _session,
  templateId: _template,
  revision: _revision,
  hash: _hash,
  status: _status,
  projectId: _project,
  ...content
}: TemplatePlan): TemplatePlanContent {
  return content
}
