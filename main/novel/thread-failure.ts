/** A failure as it crosses from a thread. A copied error loses its code, which says what the disk has against a file. */
export interface ThreadFailure {
  ok: false
  error: string
  code?: string
}

export function failureOf(error: unknown): ThreadFailure {
  if (!(error instanceof Error)) return { ok: false, error: String(error) }
  const code = 'code' in error && typeof error.code === 'string' ? error.code : undefined
  return { ok: false, error: error.message, ...(code !== undefined && { code }) }
}

export const errorOf = ({ error, code }: ThreadFailure): Error =>
  Object.assign(new Error(error || 'The thread failed.'), code !== undefined && { code })
