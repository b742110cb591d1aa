/** The codes under which a run can fail, each with its text for pages, below `ai.assistant.runError`. */
export const RUN_ERRORS = {
  output_limit: 'outputLimit',
  content_filtered: 'contentFiltered',
  provider_empty_completion: 'emptyAnswer',
  /** It was asked for one object of a certain form, and said something else. */
  unusable_answer: 'unusableAnswer',
  provider_stream_incomplete: 'answerBrokeOff',
  provider_quota_exhausted: 'quotaExhausted',
  context_budget_exceeded: 'contextTooLong',
  /** However short the conversation is: the assistant's instructions and tools take all that the model can read. */
  context_too_small: 'contextTooSmall',
  model_unavailable: 'modelUnavailable',
  scheduler_exhausted: 'schedulerExhausted',
  service_busy: 'serverBusy',
  provider_unavailable: 'providerUnavailable',
  /** Nobody was reached: no network, a wrong address, a server that is switched off. */
  network_unavailable: 'unreachable',
  permission_denied: 'accessDenied',
  authentication_required: 'authenticationRequired',
  invalid_request: 'invalidRequest',
  run_budget_exhausted: 'budgetExhausted',
  /** The answer came, and this device could not keep it. */
  save_failed: 'saveFailed',
  /** A subagent has asked its assistant, which went on without an answer. */
  question_unanswered: 'questionUnanswered',
  unknown_error: 'requestFailed',
} as const

export type RunErrorCode = keyof typeof RUN_ERRORS

export const isRunErrorCode = (code: unknown): code is RunErrorCode =>
  typeof code === 'string' && Object.hasOwn(RUN_ERRORS, code)
