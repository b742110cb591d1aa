/** What kind of failure a request to a model met. */
export type LlmErrorClass =
  | 'operation_terminal'
  | 'provider_unavailable'
  | 'busy_retryable'
  | 'permission_denied'
  | 'auth'
  | 'invalid_request'
  | 'other'

interface RunErrorRow {
  class: LlmErrorClass
  /** Another attempt may help, and the run makes one by itself. */
  retried: boolean
  /** The text that a page shows, below `ai.assistant.runError`. */
  message: string
}

/** The codes under which a run can fail. Pages choose their text by them; the provider's own words stand beside it. */
export const RUN_ERRORS = {
  output_limit: { class: 'other', retried: false, message: 'outputLimit' },
  content_filtered: { class: 'other', retried: false, message: 'contentFiltered' },
  provider_empty_completion: { class: 'other', retried: true, message: 'emptyAnswer' },
  provider_stream_incomplete: { class: 'other', retried: true, message: 'answerBrokeOff' },
  provider_quota_exhausted: { class: 'other', retried: false, message: 'quotaExhausted' },
  context_budget_exceeded: { class: 'other', retried: false, message: 'contextTooLong' },
  model_unavailable: { class: 'other', retried: false, message: 'modelUnavailable' },
  scheduler_exhausted: { class: 'operation_terminal', retried: false, message: 'schedulerExhausted' },
  service_busy: { class: 'busy_retryable', retried: true, message: 'serverBusy' },
  provider_unavailable: { class: 'provider_unavailable', retried: true, message: 'providerUnavailable' },
  /** Nobody was reached: no network, a wrong address, a server that is switched off. */
  network_unavailable: { class: 'provider_unavailable', retried: true, message: 'unreachable' },
  permission_denied: { class: 'permission_denied', retried: false, message: 'accessDenied' },
  authentication_required: { class: 'auth', retried: false, message: 'authenticationRequired' },
  invalid_request: { class: 'invalid_request', retried: false, message: 'invalidRequest' },
  run_budget_exhausted: { class: 'other', retried: false, message: 'budgetExhausted' },
  /** The answer came, and this device could not keep it. */
  save_failed: { class: 'other', retried: false, message: 'saveFailed' },
  unknown_error: { class: 'other', retried: false, message: 'requestFailed' },
} as const satisfies Record<string, RunErrorRow>

export type RunErrorCode = keyof typeof RUN_ERRORS

export const isRunErrorCode = (code: unknown): code is RunErrorCode =>
  typeof code === 'string' && Object.hasOwn(RUN_ERRORS, code)
