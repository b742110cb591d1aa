import type { ChatMiddleware, StreamChunk } from '@tanstack/ai'
import { toolArgsLookTruncated } from '../../../shared/assistant/tool-input/index.ts'
import { DEFAULT_STREAM_ADMISSION } from '../limits.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import { createStreamAdmission } from './admission.ts'
import type { AnswerNotes } from './chat-adapter.ts'
import { logAnswer } from './log-lines.ts'
import type { DeclaredCall, NovelTextStreamInput } from './types.ts'
import { billedUsage, isCount } from './usage.ts'

/**
 * Turns the chunks of a call into what its caller wants to hear. It listens in the middleware: what the framework's
 * loop yields lacks the finish reason and every beginning but the first.
 */
export function createAnswerReader(callbacks: NovelTextStreamInput, notes: AnswerNotes, watch: RequestWatch) {
  const admit = createStreamAdmission(callbacks.streamAdmission ?? DEFAULT_STREAM_ADMISSION)
  const callId = crypto.randomUUID()
  let segments = 0
  let open: { segmentId: string; text: string } | undefined
  let toolNames = new Map<string, string>()
  let finalText = ''
  let hasSpoken = false
  let wasCrowdedOut = false
  let runError: { message: string } | undefined
  let fault: unknown

  /** A segment ends where something else begins, so that everything can be read again in the order it was shown. */
  async function endSegment(): Promise<void> {
    if (!open) return
    const snapshot = { ...open, phase: 'final' as const }
    open = undefined
    await callbacks.onTextSnapshot?.(snapshot)
  }

  async function read(chunk: StreamChunk): Promise<void> {
    if (chunk.type === 'RUN_STARTED') {
      finalText = ''
      toolNames = new Map()
      await callbacks.onProviderRequestStarted?.()
    } else if (chunk.type === 'TEXT_MESSAGE_CONTENT' && chunk.delta) {
      open ??= { segmentId: `${callId}:${++segments}`, text: '' }
      open.text += chunk.delta
      finalText += chunk.delta
      callbacks.onDelta?.(chunk.delta)
      await callbacks.onTextSnapshot?.({ ...open, phase: 'provisional' })
    } else if (chunk.type === 'REASONING_MESSAGE_CONTENT' && chunk.delta) {
      await endSegment()
      await callbacks.onReasoning?.(chunk.delta)
    } else if (chunk.type === 'TOOL_CALL_START') {
      await endSegment()
      toolNames.set(chunk.toolCallId, chunk.toolCallName)
      await callbacks.onToolCall?.({ phase: 'start', ...named(chunk.toolCallId) })
    } else if (chunk.type === 'TOOL_CALL_ARGS') {
      await callbacks.onToolCall?.({ phase: 'args', ...named(chunk.toolCallId), delta: chunk.delta })
    } else if (chunk.type === 'TOOL_CALL_END') {
      await callbacks.onToolCall?.({ phase: 'end', ...named(chunk.toolCallId) })
    } else if (chunk.type === 'RUN_FINISHED') {
      await endSegment()
      const usage = Array.isArray(chunk.usage) ? undefined : chunk.usage
      const { promptTokens, completionTokens, promptTokensDetails: details } = usage ?? {}
      const billed = billedUsage(notes.usage)
      logAnswer(callbacks, watch, { calls: toolNames.size, promptTokens, completionTokens, ...billed })
      if (isCount(promptTokens) && isCount(completionTokens)) {
        wasCrowdedOut = completionTokens === 0 && promptTokens > 0
        const cachedPromptTokens = isCount(details?.cachedTokens) ? details.cachedTokens : undefined
        await callbacks.onUsage?.({ promptTokens, completionTokens, cachedPromptTokens, ...billed })
      }
      await callbacks.onAnswerFinished?.([...toolNames.keys()].map(declaredCall), notes.items)
    } else if (chunk.type === 'RUN_ERROR') {
      runError ??= { message: chunk.message || 'The answer ended unexpectedly.' }
    }
  }

  const isSpeech = ({ type }: StreamChunk) => type === 'TEXT_MESSAGE_CONTENT' || type === 'TOOL_CALL_START'
  const named = (toolCallId: string) => ({ toolCallId, toolName: toolNames.get(toolCallId) ?? '' })

  function declaredCall(toolCallId: string, index: number, { length }: readonly string[]): DeclaredCall {
    const argsText = notes.argsTexts.get(toolCallId) ?? ''
    const isCutBefore = watch.finishReason === 'length' && index === length - 1 && !argsText.trim()
    return { ...named(toolCallId), argsText, isTruncated: isCutBefore || toolArgsLookTruncated(argsText) }
  }

  const middleware: ChatMiddleware = {
    name: 'answer-reader',
    async onChunk({ phase, abort }, chunk) {
      // Results of tools come by here, too; whoever ran them knows them already.
      if (phase !== 'modelStream' || fault) return
      try {
        admit(chunk)
        hasSpoken ||= isSpeech(chunk)
        await read(chunk)
      } catch (error) {
        fault = error
        abort('callback failed')
      }
    },
  }

  return {
    middleware,
    /** An aborted loop ends like a finished one; what was said until then is still handed over. */
    endSegment,
    get finalText() {
      return finalText
    },
    /** The caller has heard a word or a call, which must not come twice. */
    get hasSpoken() {
      return hasSpoken
    },
    /** The conversation has taken all room, and the answer had none. */
    get wasCrowdedOut() {
      return wasCrowdedOut
    },
    /** The first failure that the framework reported. */
    get runError() {
      return runError
    },
    /** What a callback has thrown. */
    get fault() {
      return fault
    },
  }
}
