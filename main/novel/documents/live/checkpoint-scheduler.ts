import { CHECKPOINT_DEBOUNCE_MS, CHECKPOINT_ROW_THRESHOLD } from '../limits.ts'
import type { ChapterUpdateSource } from './commit.ts'
import type { TimerHandle, Timers } from './residency.ts'

/** To whom the words of a checkpoint are counted. */
export interface CheckpointTags {
  source?: ChapterUpdateSource
  editingSessionId?: string
}

interface Pending extends CheckpointTags {
  timer?: TimerHandle
  rowsSinceCheckpoint: number
}

/** Decides when the stored text of an edited chapter catches up: in a pause, or when enough has come together. */
export class ChapterCheckpointScheduler {
  readonly #chapters = new Map<string, Pending>()
  readonly #timers: Timers
  /** Never fails: the next edit tries again. */
  readonly #flush: (chapterId: string, tags: CheckpointTags) => Promise<void>

  constructor(timers: Timers, flush: (chapterId: string, tags: CheckpointTags) => Promise<void>) {
    this.#timers = timers
    this.#flush = flush
  }

  noteMutation(chapterId: string, source: ChapterUpdateSource, editingSessionId?: string): void {
    const pending = this.#chapters.get(chapterId) ?? { rowsSinceCheckpoint: 0 }
    this.#chapters.set(chapterId, pending)
    pending.source = source
    if (editingSessionId !== undefined) pending.editingSessionId = editingSessionId
    pending.rowsSinceCheckpoint += 1
    if (pending.timer !== undefined) this.#timers.clear(pending.timer)
    const wait = pending.rowsSinceCheckpoint >= CHECKPOINT_ROW_THRESHOLD ? 0 : CHECKPOINT_DEBOUNCE_MS
    pending.timer = this.#timers.set(() => {
      pending.timer = undefined
      void this.#flush(chapterId, this.pendingTags(chapterId))
    }, wait)
  }

  pendingTags(chapterId: string): CheckpointTags {
    const { source, editingSessionId } = this.#chapters.get(chapterId) ?? {}
    return { source, editingSessionId }
  }

  /** Keeps the tags: the next forced checkpoint needs them until someone writes again. */
  didSucceed(chapterId: string): void {
    const pending = this.#chapters.get(chapterId)
    if (pending) pending.rowsSinceCheckpoint = 0
  }

  cancel(chapterId: string): void {
    const timer = this.#chapters.get(chapterId)?.timer
    if (timer !== undefined) this.#timers.clear(timer)
    this.#chapters.delete(chapterId)
  }
}
