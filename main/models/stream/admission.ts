/*
 * Keeps running totals for one stream in a closure, so each stream needs its own checker, called
 * with every chunk in order and before the chunk is passed on.
 */
import type { StreamChunk } from '@tanstack/ai'
import type { StreamAdmissionPolicy } from '../limits.ts'
import { StreamAdmissionError } from '../transport/failure.ts'

/** Counts what one answer brings, piece by piece, and throws at the piece that is too much. */
export function createStreamAdmission(policy: StreamAdmissionPolicy): (chunk: StreamChunk) => void {
  let bytes = 0
  let calls = new Map<string, number>()
  return (chunk) => {
    if (chunk.type === 'RUN_STARTED') {
      bytes = 0
      calls = new Map()
    } else if (chunk.type === 'TOOL_CALL_START') {
      calls.set(chunk.toolCallId, 0)
      // A total may reach its limit but not pass it: with a limit of 2, the third distinct id
      // throws, while a repeated id adds nothing.
      if (calls.size > policy.maxToolDeclarations) throw new StreamAdmissionError('tool_declaration_limit')
    }
    // Counts UTF-8 bytes, not characters: "é" adds 2.
    const delta = 'delta' in chunk && typeof chunk.delta === 'string' ? Buffer.byteLength(chunk.delta) : 0
    bytes += delta
    if (bytes > policy.maxResponseBytes) throw new StreamAdmissionError('provider_response_size_limit')
    if (chunk.type !== 'TOOL_CALL_ARGS') return
    const argumentBytes = (calls.get(chunk.toolCallId) ?? 0) + delta
    calls.set(chunk.toolCallId, argumentBytes)
    if (argumentBytes > policy.maxToolArgumentBytes) throw new StreamAdmissionError('tool_argument_limit')
  }
}
