import { untilAborted } from '../../network/index.ts'

interface BoundedBody {
  bytes: Uint8Array
  /** There was more. */
  truncated: boolean
}

interface Answer {
  body: {
    getReader(): { read(): Promise<{ done: boolean; value?: unknown }>; cancel(): Promise<void> }
  } | null
}

/** Reads an answer up to a length, and ends it there. */
export async function readBoundedBody(
  { body }: Answer,
  maxBytes: number,
  signal: AbortSignal,
): Promise<BoundedBody> {
  const reader = body?.getReader()
  const chunks: Uint8Array[] = []
  let length = 0
  let truncated = false
  try {
    while (reader && !truncated) {
      const { done, value } = await untilAborted(reader.read(), signal)
      if (done) break
      const chunk = value as Uint8Array
      const kept = chunk.subarray(0, maxBytes - length)
      truncated = kept.length < chunk.length
      chunks.push(kept)
      length += kept.length
    }
  } finally {
    reader?.cancel().catch(() => {}) // it may have ended, or failed, by itself
  }
  return { bytes: Buffer.concat(chunks, length), truncated }
}
