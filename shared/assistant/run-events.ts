import { z } from 'zod'

/** What the author should be told outside of the conversation. */
export type RunAttention = 'action' | 'unread' | 'silent'

interface RunEventRow {
  payload: z.ZodObject
  /** What can be had again from the provider may lose its last moment in a power cut; all else is flushed. */
  write: 'streamed' | 'authored'
  /** Ends the run; its name is also the run's status. */
  terminal?: true
  attention?: RunAttention
}

const whole = z.number().int()
const count = whole.min(0)
const record = z.record(z.string(), z.unknown())

const snapshot = z.object({
  segmentId: z.string(),
  /** The whole text of the segment so far; of reasoning what came since the last event. */
  text: z.string(),
  phase: z.enum(['provisional', 'final']),
  /** The request to the model that this came from. */
  stepSequence: whole.min(1).optional(),
  startedSequence: whole.optional(),
  startedAt: z.number().optional(),
})

const PROVIDER_RETRY_REASONS = [
  'stream_disconnected',
  'empty_completion',
  'rate_limited',
  'provider_unavailable',
  'network_unavailable',
  'network_resumed',
] as const

/** Everything that a run's journal can hold. Whatever a page shows of a run stands there first. */
export const RUN_EVENTS = {
  run_budget_policy: {
    payload: z.object({
      maxIterations: whole.min(1),
      maxToolCalls: count,
      maxToolCallsPerIteration: count,
      initialRequests: count,
      initialTools: count,
    }),
    write: 'authored',
  },
  run_budget_claim: {
    payload: z.object({
      kind: z.enum(['request', 'tool', 'wrapup']),
      requestOrdinal: count,
      toolCallId: z.string().optional(),
    }),
    write: 'authored',
  },
  /** First event of a run that goes on where another one was interrupted. */
  recovery_source: {
    payload: z.object({ sourceRunId: z.string(), sourceSequence: count }),
    write: 'authored',
  },
  reasoning_snapshot: { payload: snapshot, write: 'streamed' },
  text_snapshot: { payload: snapshot, write: 'streamed' },
  tool_call_started: {
    payload: z.object({
      toolCallId: z.string(),
      toolName: z.string(),
      orderIndex: count,
      stepSequence: whole.min(1).optional(),
    }),
    write: 'authored',
  },
  tool_call_execution_started: {
    payload: z.object({ toolCallId: z.string(), toolName: z.string(), toolInstanceId: z.string() }),
    write: 'authored',
  },
  tool_call_args: { payload: z.object({ toolCallId: z.string(), delta: z.string() }), write: 'streamed' },
  tool_call_input_complete: {
    payload: z.object({
      toolCallId: z.string(),
      toolInstanceId: z.string().nullish(),
      args: z.unknown().optional(),
    }),
    write: 'authored',
  },
  /** A shortened copy; the whole result lies with the tool instance. */
  tool_call_result: {
    payload: z.object({ toolCallId: z.string(), result: z.unknown().optional() }),
    write: 'authored',
  },
  tool_call_error: {
    payload: z.object({
      toolCallId: z.string(),
      message: z.string(),
      /** It has not failed: its run was stopped, or its answer broke off. */
      wasStopped: z.literal(true).optional(),
    }),
    write: 'authored',
  },
  approval_requested: {
    payload: z.object({
      toolCallId: z.string(),
      /** Calls may bear the id of an earlier one; this names one approval or question for good. */
      interactionId: z.string(),
      toolName: z.string(),
      /** `target`, where what is decided on differs from the call's arguments. */
      input: record.optional(),
    }),
    write: 'authored',
    attention: 'action',
  },
  approval_responded: {
    payload: z.object({
      toolCallId: z.string(),
      interactionId: z.string(),
      approved: z.boolean(),
      reason: z.string().max(4000).optional(),
    }),
    write: 'authored',
  },
  ask_requested: {
    payload: z.object({
      toolCallId: z.string(),
      interactionId: z.string(),
      /** `questions` */
      input: record,
    }),
    write: 'authored',
    attention: 'action',
  },
  ask_answered: { payload: z.object({ toolCallId: z.string(), answer: z.string() }), write: 'authored' },
  progress: {
    payload: z.object({ label: z.string(), current: z.number(), total: z.number() }),
    write: 'authored',
  },
  compaction: { payload: z.object({ phase: z.enum(['started', 'ended']) }), write: 'authored' },
  provider_retry: {
    payload: z.object({
      attempt: whole.min(1),
      maxAttempts: count,
      attemptId: z.string().optional(),
      delayMs: count,
      reason: z.enum(PROVIDER_RETRY_REASONS),
    }),
    write: 'authored',
  },
  /** Running totals of the run; the figures of its last request begin with "request". */
  usage: {
    payload: z.object({
      stepSequence: whole.min(1).optional(),
      inputTokens: z.number(),
      outputTokens: z.number(),
      requestInputTokens: z.number().min(0).optional(),
      requestOutputTokens: z.number().min(0).optional(),
      requestCachedInputTokens: z.number().min(0).optional(),
      requestCacheWriteTokens: z.number().min(0).optional(),
      requestProviderCost: z.number().min(0).optional(),
      cachedInputTokens: z.number().optional(),
    }),
    write: 'streamed',
  },
  completed: {
    payload: z.object({ finalText: z.string().optional() }),
    write: 'authored',
    terminal: true,
    attention: 'unread',
  },
  cancelled: { payload: z.object({}), write: 'authored', terminal: true, attention: 'silent' },
  error: {
    payload: z.object({
      message: z.string(),
      code: z.string().optional(),
      /** The message is what the provider or the model has said itself. */
      isQuote: z.boolean().optional(),
    }),
    write: 'authored',
    terminal: true,
    attention: 'unread',
  },
  interrupted: {
    payload: z.object({ reasonCode: z.enum(['startup_reconciliation', 'forced_quit']).optional() }),
    write: 'authored',
    terminal: true,
    attention: 'unread',
  },
} as const satisfies Record<string, RunEventRow>

export type RunEventType = keyof typeof RUN_EVENTS
export type RunEventPayload<Type extends RunEventType> = z.input<(typeof RUN_EVENTS)[Type]['payload']>
