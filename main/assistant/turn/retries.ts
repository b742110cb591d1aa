import { setTimeout as pause } from 'node:timers/promises'
import {
  estimateTokensFromText,
  ModelRunError,
  type NovelTextStreamInput,
  retryBackoffDelay,
  waitForNetwork,
} from '../../models/index.ts'
import { type Env, type LocalDatabase, logMetadata, systemEnv } from '../../runtime/index.ts'
import { executionSupervisor } from '../calls/index.ts'
import { endBrokenCalls, writeRunEvents } from '../record/index.ts'
import type { RunCoordinator } from './coordinator.ts'

/** In a row, for one answer. Tries that reached nobody don't count: they end with the time below. */
const TURN_REQUEST_MAX_ATTEMPTS = 5
const NETWORK_WAIT_MS = 10 * 60_000
const EMPTY_COMPLETION_DELAY_MS = 500

type RetryReason =
  | 'empty_completion'
  | 'stream_disconnected'
  | 'rate_limited'
  | 'provider_unavailable'
  | 'network_unavailable'

/**
 * Decides after a failed request whether the run asks again, and waits until then. Whatever the model has said stands in
 * the journal, so the next request goes on behind it.
 */
export class AssistantRequestRecovery {
  readonly #database: LocalDatabase
  readonly #runId: string
  readonly #signal: AbortSignal
  readonly #env: Env
  #failures = 0
  #unreached: { since: number; tries: number } | undefined
  #hasBeenEmpty = false
  #isSilent = false
  /** The next request is one that has failed. */
  #isRepeating = false
  /** What the current answer has said, by its segments. Thoughts are none of it: a model that goes on thinks anew. */
  #said = new Map<string, string>()
  #spentTokens = 0

  constructor(database: LocalDatabase, runId: string, signal: AbortSignal, env: Env = systemEnv) {
    this.#database = database
    this.#runId = runId
    this.#signal = signal
    this.#env = env
  }

  /** It was granted to the run when it was asked first. */
  readonly isRepeating = (): boolean => this.#isRepeating

  /** The model has ended its latest answer without a word. */
  readonly isSilent = (): boolean => this.#isSilent

  /** For whoever has mended the request itself. */
  readonly repeat = (): void => void (this.#isRepeating = true)

  /** An answer that goes on has less to say than a new one. */
  readonly spentOutputTokens = (): number => this.#spentTokens

  /** The coordinator's callbacks, with an ear on how far the run gets. */
  listening(coordinator: RunCoordinator): Partial<NovelTextStreamInput> {
    const { onTextSnapshot, onReasoning, onToolCall, onAnswerFinished } = coordinator
    return {
      ...coordinator,
      onProviderRequestStarted: async () => {
        this.#said.clear()
        this.#isRepeating = false
        await coordinator.onProviderRequestStarted()
      },
      onTextSnapshot: async (snapshot) => {
        this.#said.set(snapshot.segmentId, snapshot.text)
        await this.#hear()
        await onTextSnapshot(snapshot)
      },
      onReasoning: async (delta) => {
        await this.#hear()
        await onReasoning(delta)
      },
      onToolCall: async (event) => {
        await this.#hear()
        await onToolCall(event)
      },
      onAnswerFinished: async (calls, items) => {
        this.#isSilent = false
        this.#failures = 0
        this.#spentTokens = 0
        await onAnswerFinished(calls, items)
      },
    }
  }

  /** True when the run is to ask again. */
  async recover(error: unknown, coordinator: RunCoordinator, maxTokens?: number): Promise<boolean> {
    if (!(error instanceof ModelRunError) || !error.isPassing || this.#signal.aborted) return false
    const reason = reasonOf(error)
    if (reason === 'empty_completion' && this.#hasBeenEmpty) return false
    this.#hasBeenEmpty ||= reason === 'empty_completion'
    this.#isSilent ||= reason === 'empty_completion'
    const wait = this.#nextWait(error, reason)
    if (!wait || !(await executionSupervisor.drainRun(this.#runId))) return false

    this.#spentTokens += estimateTokensFromText([...this.#said.values()].join(''))
    this.#said.clear()
    if (maxTokens && this.#spentTokens >= maxTokens)
      throw new ModelRunError('output_limit', '本次输出预算已用完，已保存生成内容。')
    const payload = { ...wait, maxAttempts: TURN_REQUEST_MAX_ATTEMPTS, reason }
    await writeRunEvents(this.#database, (connection, append) => {
      endBrokenCalls(connection, append, this.#runId)
      append({ runId: this.#runId, eventType: 'provider_retry', payload })
    })
    logMetadata('[assistant] A run asks its model again', {
      ids: { run: this.#runId, reason },
      numbers: wait,
    })
    this.#isRepeating = true
    if (this.#unreached) await waitForNetwork(wait.delayMs, this.#signal)
    else await pause(wait.delayMs, undefined, { signal: this.#signal, ref: false }).catch(() => {})
    return !this.#signal.aborted
  }

  #nextWait(error: ModelRunError, reason: RetryReason): { attempt: number; delayMs: number } | null {
    if (error.reachedServer) {
      this.#unreached = undefined
      const attempt = ++this.#failures
      if (attempt >= TURN_REQUEST_MAX_ATTEMPTS) return null
      if (reason === 'empty_completion') return { attempt, delayMs: EMPTY_COMPLETION_DELAY_MS }
      return { attempt, delayMs: error.retryAfterMs ?? retryBackoffDelay(attempt) }
    }
    const now = this.#env.monotonic()
    this.#unreached ??= { since: now, tries: 0 }
    if (now - this.#unreached.since >= NETWORK_WAIT_MS) return null
    const attempt = ++this.#unreached.tries
    return { attempt, delayMs: retryBackoffDelay(attempt) }
  }

  /** Lists of conversations say of this run that it waits for the network, until they hear otherwise. */
  async #hear(): Promise<void> {
    if (!this.#unreached) return
    const { tries: attempt } = this.#unreached
    this.#unreached = undefined
    const payload = { attempt, maxAttempts: 0, delayMs: 0, reason: 'network_resumed' as const }
    await writeRunEvents(this.#database, (_connection, append) =>
      append({ runId: this.#runId, eventType: 'provider_retry', payload }),
    )
  }
}

function reasonOf({ code, reachedServer }: ModelRunError): RetryReason {
  if (!reachedServer) return 'network_unavailable'
  if (code === 'provider_empty_completion') return 'empty_completion'
  if (code === 'provider_stream_incomplete') return 'stream_disconnected'
  return code === 'provider_unavailable' ? 'provider_unavailable' : 'rate_limited'
}
