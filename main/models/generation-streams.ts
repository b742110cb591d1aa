import type { Page } from '../ipc/index.ts'
import { runtimeAdmissionGate } from '../runtime/index.ts'

// Texts that a model writes for one page, outside of any conversation. Nothing of them is stored: once the page is gone
// nobody would read on, and the author would still pay.

interface GenerationStream {
  signal: AbortSignal
  /** Whoever writes the text calls it at the end, whatever that was. */
  finish: () => void
}

const running = new Map<string, { abort: () => void }>()

/** Null while the program ends or changes its account. Another stream of the same key ends. */
export function startGenerationStream(key: string, page: Pick<Page, 'onGone'>): GenerationStream | null {
  const lease = runtimeAdmissionGate.enter('generation_stream')
  if (!lease) return null
  cancelGenerationStream(key)
  const controller = new AbortController()
  let stopListening = () => {}
  const finish = () => {
    if (running.get(key) === stream) running.delete(key)
    stopListening()
    lease.release()
  }
  const stream = {
    abort: () => {
      controller.abort()
      finish()
    },
  }
  running.set(key, stream)
  stopListening = page.onGone(stream.abort)
  return { signal: controller.signal, finish }
}

/** Answers whether there was one to end. */
export function cancelGenerationStream(key: string): boolean {
  const stream = running.get(key)
  stream?.abort()
  return stream !== undefined
}

export function cancelGenerationStreams(): void {
  for (const { abort } of running.values()) abort()
}

export const countActiveGenerationStreams = (): number => running.size
