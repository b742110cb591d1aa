/** Of what is kept of a run's requests. What is older goes first: the end says why a run has failed. */
export const DIAGNOSTIC_LIMITS = {
  maxBytes: 4 * 2 ** 20,
  maxRequests: 200,
  maxEvents: 5000,
  /** How long the texts of a conversation are recorded at most. */
  maxDurationMs: 20 * 60_000,
  retentionMs: 7 * 24 * 60 * 60_000,
  maxCaptures: 20,
}

export type DiagnosticLimits = Pick<typeof DIAGNOSTIC_LIMITS, 'maxBytes' | 'maxRequests' | 'maxEvents'>
