import { parsedJson } from '../../../shared/json.ts'
import type { TemplatePlanContent } from '../../../shared/templates/index.ts'
import {
  type Connection,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import type { TemplateApplication } from './rows.ts'

// Which runs of a conversation have known which plan. A run may change only the plan that it has seen, and when the author
// takes messages back, their plans go with them.

/** A new run knows the plans that stand in its conversation. */
export function noteTemplateTurn(
  connection: Connection,
  { sessionId, runId, content }: { sessionId: string; runId: string; content: string },
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `INSERT INTO template_application_turns (
       run_id, application_id, author_decision, created_at, plan_basis_hash, plan_basis_revision
     )
     SELECT @runId, id, @content, @now, plan_hash, plan_revision FROM template_applications
     WHERE session_id = @sessionId AND project_id IS NULL`,
  ).run({ sessionId, runId, content, now: env.now() })
}

/** A run that goes on in the place of another one knows what that one knew. */
export function inheritTemplateTurns(
  connection: Connection,
  sourceRunId: string,
  nextRunId: string,
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `INSERT INTO template_application_turns (
       run_id, application_id, author_decision, created_at, plan_basis_hash, plan_basis_revision
     )
     SELECT ?, application_id, author_decision, ?, plan_basis_hash, plan_basis_revision
     FROM template_application_turns
     WHERE run_id = ?`,
  ).run(nextRunId, env.now(), sourceRunId)
}

/** The plan that a run has seen last; undefined where it doesn't know of the application yet. */
export function readPlanBasis(
  connection: Connection,
  runId: string,
  applicationId: string,
): { hash: string | null } | undefined {
  return statement(
    connection,
    `SELECT plan_basis_hash AS hash FROM template_application_turns WHERE run_id = ? AND application_id = ?`,
  ).get(runId, applicationId) as { hash: string | null } | undefined
}

export function notePlanBasis(
  connection: Connection,
  runId: string,
  { id, plan }: Pick<TemplateApplication, 'id' | 'plan'>,
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `INSERT INTO template_application_turns (
       run_id, application_id, author_decision, created_at, plan_basis_hash, plan_basis_revision
     )
     VALUES (@runId, @id, '', @now, @hash, @revision)
     ON CONFLICT DO UPDATE SET plan_basis_hash = excluded.plan_basis_hash,
       plan_basis_revision = excluded.plan_basis_revision`,
  ).run({ runId, id, now: env.now(), hash: plan?.hash ?? null, revision: plan?.revision ?? 0 })
}

/** The novels that were being planned when a message was written. */
export const listPlannedAt = (connection: Connection, messageId: string): string[] =>
  statement(
    connection,
    `SELECT t.application_id FROM template_application_turns t JOIN ai_assistant_runs r ON r.id = t.run_id
     WHERE r.user_message_id = ?`,
  )
    .pluck()
    .all(messageId) as string[]

/** What a revision of a plan was, kept for as long as its conversation can go back to it. */
export interface KeptRevision {
  plan: TemplatePlanContent
  source: object
  revision: number
}

const stepOf = (hash: string) => `plan:${hash}`

export function keepRevision(
  connection: Connection,
  applicationId: string,
  hash: string,
  kept: KeptRevision,
): void {
  statement(
    connection,
    `INSERT INTO template_application_steps (application_id, step_key, input_hash, result_json)
     VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET result_json = excluded.result_json`,
  ).run(applicationId, stepOf(hash), hash, JSON.stringify(kept))
}

export const readRevision = (connection: Connection, applicationId: string, hash: string) =>
  parsedJson(
    (statement(
      connection,
      'SELECT result_json FROM template_application_steps WHERE application_id = ? AND step_key = ?',
    )
      .pluck()
      .get(applicationId, stepOf(hash)) as string | undefined) ?? '',
  ) as KeptRevision | undefined

interface Left {
  id: string
  projectId: string | null
  hash: string | null
  revision: number
  /** Of the last run that is still there. */
  basis: string | null
  /** Runs of earlier versions have not noted it. */
  basisRevision: number | null
  isKnown: number
}

/**
 * Once messages were taken back: each plan is again as the runs that are left knew it, and waits for its author's answer.
 * Answers the novels that a plan behind the place has made; they stay on the shelf.
 */
export function rewindTemplateApplications(connection: Connection, sessionId: string): string[] {
  return runInTransaction(connection, () => {
    const applications = statement(
      connection,
      `SELECT a.id, a.project_id AS projectId, a.plan_hash AS hash, a.plan_revision AS revision,
         last.plan_basis_hash AS basis, last.plan_basis_revision AS basisRevision,
         last.run_id IS NOT NULL AS isKnown
       FROM template_applications a
       LEFT JOIN template_application_turns last ON last.application_id = a.id AND last.run_id = (
         SELECT t.run_id FROM template_application_turns t JOIN ai_assistant_runs r ON r.id = t.run_id
         WHERE t.application_id = a.id ORDER BY r.turn_sequence DESC LIMIT 1)
       WHERE a.session_id = ?`,
    ).all(sessionId) as Left[]
    const behind = applications.filter(
      ({ isKnown, basis, hash, basisRevision, revision }) =>
        !isKnown || basis !== hash || (basisRevision ?? revision) !== revision,
    )
    for (const { id, basis, basisRevision, revision } of behind) {
      const kept = basis === null ? undefined : readRevision(connection, id, basis)
      if (kept)
        statement(
          connection,
          `UPDATE template_applications SET plan_json = @plan, plan_source_json = @source, plan_hash = @basis,
             plan_revision = @revision, plan_status = 'ready_for_review', confirmed_hash = NULL, project_id = NULL,
             adoption_json = NULL
           WHERE id = @id`,
        ).run({
          id,
          basis,
          plan: JSON.stringify(kept.plan),
          source: JSON.stringify(kept.source),
          // The card of that revision is the one that the author still sees.
          revision: basisRevision ?? Math.min(kept.revision, revision),
        })
      else statement(connection, 'DELETE FROM template_applications WHERE id = ?').run(id)
    }
    if (behind.length) noteChange(connection, null, 'templates')
    return behind.flatMap(({ projectId }) => projectId ?? [])
  })
}
