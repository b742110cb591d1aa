import type { ModelChoice } from '../../../shared/assistant/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import type { ToolInstance } from './tool-calls/tool-instances.ts'

/** A text for which tokens are spent outside of a run's own journal. */
export interface GenerationAttempt extends ModelChoice {
  /** Under which pages hear of it. */
  id: string
  batchId: string
  apiMode: string
  variationHint?: string
  /** The call whose text is written anew. */
  call: Pick<ToolInstance, 'id' | 'runId' | 'stepSequence'>
}

type AttemptEnd = 'completed' | 'no_write' | 'error' | 'cancelled'

export function insertGenerationAttempt(
  connection: Connection,
  { call, variationHint, ...attempt }: GenerationAttempt,
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `INSERT INTO ai_generation_attempts (id, batch_id, candidate_id, surface, anchor_instance_id, run_id, step_sequence,
       provider_id, model_id, api_mode, variation_hint, status, created_at, updated_at)
     VALUES (@id, @batchId, @id, 'turn_fork', @callId, @runId, @stepSequence, @providerId, @modelId, @apiMode,
       @variationHint, 'started', @now, @now)`,
  ).run({
    ...attempt,
    variationHint: variationHint ?? null,
    callId: call.id,
    runId: call.runId,
    stepSequence: call.stepSequence,
    now: env.now(),
  })
}

/** The first end counts. */
export function settleGenerationAttempt(
  connection: Connection,
  { id, status, errorCode = null }: { id: string; status: AttemptEnd; errorCode?: string | null },
  env: Env = systemEnv,
): boolean {
  const now = env.now()
  const settle = statement(
    connection,
    `UPDATE ai_generation_attempts SET status = @status, error_code = @errorCode, updated_at = @now, settled_at = @now
     WHERE id = @id AND status = 'started'`,
  )
  return settle.run({ id, status, errorCode, now }).changes === 1
}

/** Takes what was spent until now; a smaller number says nothing new. */
export function addGenerationAttemptUsage(
  connection: Connection,
  { id, inputTokens, outputTokens }: { id: string; inputTokens: number; outputTokens: number },
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `UPDATE ai_generation_attempts SET input_tokens = max(input_tokens, @inputTokens),
       output_tokens = max(output_tokens, @outputTokens), updated_at = @now
     WHERE id = @id`,
  ).run({ id, inputTokens, outputTokens, now: env.now() })
}

/** The program has ended while they were written: nobody knows what was paid for. */
export function loseGenerationAttempts(connection: Connection, env: Env = systemEnv): void {
  const now = env.now()
  connection
    .prepare(
      `UPDATE ai_generation_attempts SET status = 'unknown', updated_at = @now, settled_at = @now
       WHERE status = 'started'`,
    )
    .run({ now })
}
