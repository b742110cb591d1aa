import { fieldsOf } from '../../models/index.ts'
import { describeErrorMetadata, type Env, systemEnv } from '../../runtime/index.ts'
import { KeptTexts } from './kept-texts.ts'
import { DIAGNOSTIC_LIMITS, type DiagnosticLimits } from './limits.ts'
import { bytesOf, measureRequestParts, type RequestParts } from './measure.ts'
import { Redactor } from './redact.ts'

interface RequestRecord {
  id: string
  attemptId: string
  method: string
  elapsedMs: number
  requestBytes: number
  requestParts?: RequestParts
  responseBytes: number
  responsePieces: number
  /** Since the beginning, like all times here. */
  firstPieceMs?: number
  endedMs?: number
  outcome: 'open' | 'eof' | 'cancelled' | 'error'
  requestBody?: string
  responseText?: string
  status?: number
  contentType?: 'sse' | 'json' | 'other'
  errorCode?: string | number
}

type RequestEnd = Pick<RequestRecord, 'outcome' | 'errorCode'>

type Phase = 'normalized' | 'executed' | 'terminal'

interface DiagnosticEvent {
  sequence: number
  elapsedMs: number
  requestId: string | null
  phase: Phase
  data: Record<string, unknown>
}

type Omission =
  | 'research_material_bodies_omitted'
  | 'capture_disabled'
  | 'request_limit'
  | 'event_limit'
  | 'size_limit'
  | 'capture_not_finalized'

interface RunIdentity {
  runId: string
  providerId: string
  modelId: string
  apiMode: string
}

/** What one file holds. */
export interface DiagnosticArtifact {
  version: 1
  identity: RunIdentity
  versions: Readonly<Record<string, unknown>>
  startedAt: number
  durationMs: number
  /** Whether it may hold what was said. */
  captureBodies: boolean
  fidelity: 'redacted' | 'metadata_only'
  incomplete: boolean
  omissions: Omission[]
  requests: RequestRecord[]
  events: DiagnosticEvent[]
}

interface RecorderInput {
  identity: RunIdentity
  versions?: Readonly<Record<string, unknown>>
  /** Whether what is said may be kept, if all of it is the author's. Asked before each text. */
  isRecorded: () => boolean
  /** Whether the run sees words that are not its author's, such as a book: none of them may reach the disk. */
  seesBorrowedWords: () => boolean
  /** What no file may hold, beside the key that a request names. */
  secrets?: () => readonly (string | null)[]
  limits?: DiagnosticLimits
  env?: Env
}

/** Of what the journal says of a run. */
const DATA = new Set([
  'type',
  'toolName',
  'toolCallId',
  'toolInstanceId',
  'stepSequence',
  'attempt',
  'delayMs',
  'reason',
  'phase',
  'code',
  'reasonCode',
  'requestInputTokens',
  'requestOutputTokens',
  'requestCachedInputTokens',
  'requestCacheWriteTokens',
  'requestProviderCost',
])
const MAX_DATA_TEXT = 500
const DONE = '[DONE]'
/** Behind that there may be the ends of its line and of its event. */
const TAIL_BYTES = DONE.length + 4
/** For everything in a file but requests and events. */
const ENVELOPE_BYTES = 1536

/**
 * What the requests of a run took and how they ended; what they said, only while somebody records it. What is older makes
 * room for what comes: the end says why a run has failed.
 */
export class DiagnosticRecorder {
  readonly #input: RecorderInput
  readonly #limits: DiagnosticLimits
  readonly #env: Env
  readonly #startedAt: number
  readonly #began: number
  readonly #redactor = new Redactor()
  readonly #texts: KeptTexts
  readonly #omissions = new Set<Omission>()
  readonly #requests: RequestRecord[] = []
  readonly #events: DiagnosticEvent[] = []
  readonly #measurements = new Set<Promise<void>>()
  #attempts = 0
  #requestCount = 0
  #eventCount = 0
  #hasRecorded = false
  #isBorrowed = false

  constructor(input: RecorderInput) {
    const { limits = DIAGNOSTIC_LIMITS, env = systemEnv } = input
    this.#input = input
    this.#limits = limits
    this.#env = env
    this.#startedAt = env.now()
    this.#began = env.monotonic()
    this.#texts = new KeptTexts(limits.maxBytes)
  }

  /** The requests that follow belong to another try. */
  beginAttempt(): void {
    this.#attempts++
  }

  /** Looks on at each request and its answer, and changes neither. */
  readonly wrapFetch =
    (send: typeof fetch): typeof fetch =>
    async (input, init) => {
      const request = this.#begin(init)
      try {
        const response = await send(input, init)
        request.status = response.status
        request.contentType = contentTypeOf(response)
        if (response.body) return new Response(this.#watched(response.body, request, init), response)
        this.#settle(request, init, { outcome: 'eof' })
        return response
      } catch (error) {
        this.#settle(request, init, failureOf(error, init?.signal))
        throw error
      }
    }

  /** Of the data it keeps ids, codes and figures, and why a run has failed where its words may be kept. */
  record(phase: Phase, data: Readonly<Record<string, unknown>>): void {
    const kept = Object.entries(data).flatMap(([name, value]) => {
      if (!DATA.has(name) && !(name === 'message' && this.#mayKeep())) return []
      if (typeof value === 'string') return [[name, value.slice(0, MAX_DATA_TEXT)]]
      return typeof value === 'boolean' || Number.isFinite(value) ? [[name, value]] : []
    })
    const event = {
      sequence: ++this.#eventCount,
      elapsedMs: this.#elapsedMs(),
      requestId: this.#requests.at(-1)?.id ?? null,
      phase,
      data: Object.fromEntries(kept) as Record<string, unknown>,
    }
    if (this.#events.push(event) <= this.#limits.maxEvents) return
    this.#events.shift()
    this.#omissions.add('event_limit')
  }

  /** The run sees words that are not its author's: from now on no text is kept, and what was kept is gone. */
  forgetTexts(): void {
    this.#isBorrowed = true
    this.#texts.clear()
  }

  async export(): Promise<DiagnosticArtifact> {
    await Promise.all(this.#measurements)
    if (this.#hasRecorded)
      for (const secret of this.#input.secrets?.() ?? []) this.#redactor.addSecret(secret)
    const read: RequestRecord[] = []
    for (const request of this.#requests)
      read.push({ ...request, ...(await this.#texts.read(request.id, this.#redactor)) })
    const hasTexts = this.#hasRecorded && !this.#hasBorrowedWords()
    const requests = hasTexts ? read : [...this.#requests]
    if (this.#hasRecorded && !hasTexts) this.#omissions.add('research_material_bodies_omitted')
    const events = this.#redactor.values(this.#events)
    if (
      !dropOldTexts(requests, this.#limits.maxBytes - ENVELOPE_BYTES - bytesOf(events)) ||
      this.#texts.isCut
    )
      this.#omissions.add('size_limit')
    const { identity, versions = {} } = this.#input
    return {
      version: 1,
      identity,
      versions,
      startedAt: this.#startedAt,
      durationMs: this.#elapsedMs(),
      captureBodies: hasTexts,
      fidelity: hasTexts ? 'redacted' : 'metadata_only',
      incomplete: this.#omissions.size > 0 || requests.some(({ outcome }) => outcome === 'open'),
      omissions: [...this.#omissions],
      requests,
      events,
    }
  }

  #begin(init: RequestInit | undefined): RequestRecord {
    const key = new Headers(init?.headers).get('authorization')?.replace(/^Bearer /i, '')
    this.#redactor.addSecret(key)
    const request: RequestRecord = {
      id: `request-${++this.#requestCount}`,
      attemptId: `attempt-${this.#attempts}`,
      method: init?.method ?? 'POST',
      elapsedMs: this.#elapsedMs(),
      requestBytes: 0,
      responseBytes: 0,
      responsePieces: 0,
      outcome: 'open',
    }
    if (this.#requests.push(request) > this.#limits.maxRequests) {
      this.#texts.forget(this.#requests.shift()!.id)
      this.#omissions.add('request_limit')
    }
    return request
  }

  #measure(request: RequestRecord, body: unknown): void {
    const fields = fieldsOf(body)
    const task = measureRequestParts(fields).then((parts) => {
      const { messageCount: _, toolCount: __, ...sizes } = parts
      request.requestParts = parts
      request.requestBytes = Object.values(sizes).reduce((sum, bytes) => sum + bytes, 0)
      if (this.#mayKeep()) this.#texts.keepRequest(request.id, fields, request.requestBytes)
    })
    this.#measurements.add(task)
    void task.finally(() => this.#measurements.delete(task))
  }

  /** Takes a piece only when its reader wants one. */
  #watched(
    body: ReadableStream<Uint8Array>,
    request: RequestRecord,
    init: RequestInit | undefined,
  ): ReadableStream<Uint8Array> {
    const reader = body.getReader()
    let end = Buffer.alloc(0)
    return new ReadableStream(
      {
        pull: async (controller) => {
          try {
            const { done, value } = await reader.read()
            if (done) {
              this.#settle(request, init, { outcome: 'eof' })
              return controller.close()
            }
            request.firstPieceMs ??= this.#elapsedMs()
            request.responsePieces++
            request.responseBytes += value.length
            if (this.#mayKeep()) this.#texts.keepPiece(request.id, value)
            end = Buffer.concat([end, value.subarray(-TAIL_BYTES)]).subarray(-TAIL_BYTES)
            controller.enqueue(value)
          } catch (error) {
            this.#settle(request, init, failureOf(error, init?.signal))
            controller.error(error)
          }
        },
        cancel: (reason) => {
          // Nobody reads on behind the last line.
          this.#settle(request, init, { outcome: end.includes(DONE) ? 'eof' : 'cancelled' })
          return reader.cancel(reason)
        },
      },
      { highWaterMark: 0 },
    )
  }

  #settle(request: RequestRecord, init: RequestInit | undefined, end: RequestEnd): void {
    if (request.outcome !== 'open') return
    Object.assign(request, end, { endedMs: this.#elapsedMs() })
    // The first word had to come first.
    this.#measure(request, init?.body)
  }

  #mayKeep(): boolean {
    if (!this.#answerOf(this.#input.isRecorded, false)) {
      if (this.#hasRecorded) this.#omissions.add('capture_disabled')
      return false
    }
    this.#hasRecorded = true
    return !this.#hasBorrowedWords()
  }

  #hasBorrowedWords(): boolean {
    if (!this.#isBorrowed && this.#answerOf(this.#input.seesBorrowedWords, true)) this.forgetTexts()
    return this.#isBorrowed
  }

  /** Asked while an answer is read, which must go on whatever happens. */
  #answerOf(question: () => boolean, otherwise: boolean): boolean {
    try {
      return question()
    } catch {
      return otherwise
    }
  }

  #elapsedMs(): number {
    return Math.round(this.#env.monotonic() - this.#began)
  }
}

/**
 * A time limit and a lost connection end a request through its signal, too. They have a name for it, and an author who stops
 * it has none.
 */
function failureOf(error: unknown, signal: AbortSignal | null | undefined): RequestEnd {
  const reason: unknown = signal?.aborted ? signal.reason : error
  // The way out wraps what has gone wrong in an error of its own.
  const { code } = describeErrorMetadata((reason instanceof Error && reason.cause) || reason)
  return signal?.aborted && typeof code !== 'string'
    ? { outcome: 'cancelled' }
    : { outcome: 'error', errorCode: code }
}

function contentTypeOf({ headers }: Response): RequestRecord['contentType'] {
  const type = headers.get('content-type') ?? ''
  if (type.startsWith('text/event-stream')) return 'sse'
  return /^application\/(?:[\w.-]+\+)?json\b/.test(type) ? 'json' : 'other'
}

/** Within a file the texts are longer than on the line. False when some had to go. */
function dropOldTexts(requests: RequestRecord[], maxBytes: number): boolean {
  let bytes = bytesOf(requests)
  const isWhole = bytes <= maxBytes
  for (const request of requests) {
    if (bytes <= maxBytes) break
    bytes -= bytesOf(request.requestBody) + bytesOf(request.responseText)
    delete request.requestBody
    delete request.responseText
  }
  return isWhole
}
