import type { ModelChoice } from '../../../shared/assistant/index.ts'
import type { WritingModel } from '../../../shared/rewriting/index.ts'

/** One version, as far as it is written. */
export interface GenerationCandidate {
  /** Under which the main process tells of it. */
  sessionId: string
  variationHint?: string
  status: 'streaming' | 'done' | 'error'
  text: string
  /** Empty where the author stopped it before it had a word. */
  error: string
  /** The main process still writes it. */
  inFlight: boolean
  /** The author stopped it in the middle of its text. */
  isCutShort?: boolean
  model?: WritingModel
}

/** Versions of one text, of which the author takes the best. */
export interface CandidateBatch {
  batchId: string
  /** Empty until it is known who writes them. */
  candidates: readonly GenerationCandidate[]
  activeIndex: number
  /** Each has a model of its own, which the author hears of once they have chosen. */
  multiModel: boolean
  revealed: boolean
  /** "preference": the author has picked this model among several before. */
  modelSource: 'none' | 'preference'
  /** Why none could be begun. */
  preflightError?: string
}

export type CandidateEvent = { sessionId: string } & (
  | { type: 'context'; model: WritingModel }
  | { type: 'delta'; delta: string }
  | { type: 'done'; finalText: string }
  | { type: 'error'; message: string }
)

interface Launch extends Pick<CandidateBatch, 'multiModel'> {
  modelSource?: CandidateBatch['modelSource']
  candidates: readonly Pick<GenerationCandidate, 'sessionId' | 'variationHint'>[]
}

interface Dependencies {
  /** Ends the work on one version in the main process. */
  cancelStream: (sessionId: string) => void
  random?: () => number
  /** Calls back before the page is drawn next. */
  nextFrame?: (callback: () => void) => void
}

interface Acceptance<Batch> {
  /** Puts the text where it belongs; false when it can't be, and the author may try again. */
  land: (candidate: GenerationCandidate, batch: Batch) => boolean | Promise<boolean>
  recordModelPick?: (model: ModelChoice) => void
}

/**
 * The versions that an author is choosing from, one batch at a time. Pages subscribe to it as to any store; while a text
 * grows they hear of it once for each frame. What comes for a version that is no longer written is ignored.
 */
export class GenerationCandidateBatchController<Batch extends CandidateBatch> {
  readonly #dependencies: Dependencies
  #batch: Batch | undefined
  #shown: Batch | undefined
  #isFrameAwaited = false
  readonly #listeners = new Set<() => void>()

  constructor(dependencies: Dependencies) {
    this.#dependencies = dependencies
  }

  /** As it is now. */
  getState = (): Batch | undefined => this.#batch

  /** As pages show it. */
  getSnapshot = (): Batch | undefined => this.#shown

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  beginBatch(batch: Batch): void {
    this.#cancelInFlight()
    this.#batch = batch
    this.#publish()
  }

  /** The place of a version must not tell whose it is. */
  launch(batchId: string, { multiModel, modelSource, candidates }: Launch): void {
    this.#change(batchId, (batch) => ({
      ...batch,
      multiModel,
      modelSource: modelSource ?? batch.modelSource,
      activeIndex: 0,
      candidates: (multiModel ? this.#shuffled(candidates) : candidates).map((candidate) => ({
        ...candidate,
        status: 'streaming',
        text: '',
        error: '',
        inFlight: true,
      })),
    }))
  }

  /** Only before there are versions: from then on each fails for itself. */
  fail(batchId: string, message: string): void {
    if (this.#batch?.candidates.length === 0)
      this.#change(batchId, (batch) => ({ ...batch, preflightError: message }))
  }

  ingest(batchId: string, event: CandidateEvent): void {
    const batch = this.#batch
    if (batch?.batchId !== batchId) return
    const isIts = ({ sessionId, inFlight }: GenerationCandidate) => sessionId === event.sessionId && inFlight
    if (!batch.candidates.some(isIts)) return
    this.#batch = {
      ...batch,
      candidates: batch.candidates.map((candidate) =>
        isIts(candidate) ? heard(candidate, event) : candidate,
      ),
    }
    if (event.type === 'delta') this.#publishWithNextFrame()
    else this.#publish()
  }

  setActiveIndex(index: number): void {
    const last = (this.#batch?.candidates.length ?? 0) - 1
    const activeIndex = Math.max(0, Math.min(index, last))
    if (last >= 0 && activeIndex !== this.#batch?.activeIndex) this.#changeAny({ activeIndex })
  }

  reveal(): void {
    if (this.#batch && !this.#batch.revealed) this.#changeAny({ revealed: true })
  }

  /** What is written so far stays to choose from. */
  stop(): void {
    this.#cancelInFlight()
    if (this.#batch?.candidates.some(hasWords)) this.#settle()
    else this.discard()
  }

  discard(): void {
    this.#cancelInFlight()
    this.#batch = undefined
    this.#publish()
  }

  /** Takes the version that is shown. False when there is none, or when it has found no place: then all stay. */
  async acceptActive({ land, recordModelPick }: Acceptance<Batch>): Promise<boolean> {
    const batch = this.#batch
    const candidate = batch?.candidates[batch.activeIndex]
    if (!batch || !candidate || !hasWords(candidate)) return false
    this.#cancelInFlight()
    this.#settle({ revealed: true })
    if (!(await land(candidate, batch))) return false
    if (batch.multiModel && candidate.model) recordModelPick?.(candidate.model)
    return true
  }

  #cancelInFlight(): void {
    const cancelled = this.#batch?.candidates.filter(({ inFlight }) => inFlight) ?? []
    if (cancelled.length === 0) return
    this.#batch = {
      ...this.#batch!,
      candidates: this.#batch!.candidates.map((candidate) => ({ ...candidate, inFlight: false })),
    }
    for (const { sessionId } of cancelled) this.#dependencies.cancelStream(sessionId)
  }

  #settle(change: Partial<CandidateBatch> = {}): void {
    const candidates = this.#batch!.candidates.map((candidate) =>
      candidate.status === 'streaming'
        ? {
            ...candidate,
            status: hasWords(candidate) ? ('done' as const) : ('error' as const),
            isCutShort: true,
          }
        : candidate,
    )
    this.#changeAny({ ...change, candidates })
  }

  #shuffled<Item>(items: readonly Item[]): Item[] {
    const { random = Math.random } = this.#dependencies
    const left = [...items]
    return items.map(() => left.splice(Math.floor(random() * left.length), 1)[0]!)
  }

  #change(batchId: string, change: (batch: Batch) => Batch): void {
    if (this.#batch?.batchId !== batchId) return
    this.#batch = change(this.#batch)
    this.#publish()
  }

  #changeAny(change: Partial<CandidateBatch>): void {
    this.#batch = { ...this.#batch!, ...change }
    this.#publish()
  }

  #publishWithNextFrame(): void {
    if (this.#isFrameAwaited) return
    this.#isFrameAwaited = true
    const { nextFrame = requestAnimationFrame } = this.#dependencies
    nextFrame(() => {
      this.#isFrameAwaited = false
      this.#publish()
    })
  }

  #publish(): void {
    if (this.#shown === this.#batch) return
    this.#shown = this.#batch
    for (const listener of this.#listeners) listener()
  }
}

export const hasWords = ({ text }: Pick<GenerationCandidate, 'text'>): boolean => text.trim() !== ''

function heard(candidate: GenerationCandidate, event: CandidateEvent): GenerationCandidate {
  switch (event.type) {
    case 'context':
      return { ...candidate, model: event.model }
    case 'delta':
      return { ...candidate, text: candidate.text + event.delta }
    case 'done':
      return { ...candidate, status: 'done', text: event.finalText || candidate.text, inFlight: false }
    case 'error':
      return { ...candidate, status: 'error', error: event.message, inFlight: false }
  }
}
