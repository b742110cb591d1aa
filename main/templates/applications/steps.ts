import { type Connection, digestOf, runInTransaction, statement } from '../../runtime/index.ts'
import { listApplications } from './rows.ts'

// What is done in a novel that a template has made, each thing once. A caller that doesn't know whether its answer was lost
// may ask again.

/**
 * Does a step, or answers what came of it when it was done before. An open plan holds back the steps for any novel; a
 * conversation that plans none and has made none does them as often as it is asked.
 */
export function commitTemplateApplicationStep<Result extends object | string | number | boolean | null>(
  connection: Connection,
  { sessionId }: { sessionId: string },
  projectId: string,
  key: string,
  input: unknown,
  execute: () => Result,
): Result {
  return runInTransaction(connection, () => {
    const application = listApplications(connection, sessionId).find(
      ({ plan }) => plan && plan.status !== 'cancelled',
    )
    if (!application) return execute()
    if (application.projectId !== projectId)
      throw new Error('The template application is bound to a different project.')
    // When messages are taken back, the plan may make another novel, in which nothing has been done yet.
    const step = `${projectId}:${key}`
    const hash = digestOf(input)
    const done = statement(
      connection,
      `SELECT input_hash AS hash, result_json AS result FROM template_application_steps
       WHERE application_id = ? AND step_key = ?`,
    ).get(application.id, step) as { hash: string; result: string } | undefined
    if (done && done.hash !== hash)
      throw new Error(
        'This creation step was already committed with different content. Read the existing entity and use its explicit update operation.',
      )
    if (done) return JSON.parse(done.result) as Result
    const result = execute()
    statement(
      connection,
      `INSERT INTO template_application_steps (application_id, step_key, input_hash, result_json)
       VALUES (?, ?, ?, ?)`,
    ).run(application.id, step, hash, JSON.stringify(result))
    return result
  })
}
