import { type LocalDatabase, warnErrorMetadata } from '../../../runtime/index.ts'
import { trimChapterJournalToBounds, type TrimOutcome } from '../journal/bounds.ts'
import { hasUnfoldedJournal } from '../journal/journal.ts'
import { JOURNAL_TRIM_IDLE_MS } from '../limits.ts'
import type { TimerHandle, Timers } from './residency.ts'

interface Overgrown {
  armed: boolean
  running: boolean
  timer?: TimerHandle
}

/** Brings overgrown journals back to size at moments when that disturbs nobody, never while someone types. */
export class ChapterJournalBounds {
  readonly #chapters = new Map<string, Overgrown>()
  readonly #database: LocalDatabase
  readonly #timers: Timers
  readonly #fold: (chapterId: string) => Promise<void>

  constructor(database: LocalDatabase, timers: Timers, fold: (chapterId: string) => Promise<void>) {
    this.#database = database
    this.#timers = timers
    this.#fold = fold
  }

  /** A commit found the journal over its bounds. */
  note(chapterId: string): void {
    const chapter = this.#chapters.get(chapterId) ?? { armed: true, running: false }
    this.#chapters.set(chapterId, chapter)
    chapter.armed = true
    chapter.timer ??= this.#timers.set(() => {
      chapter.timer = undefined
      void this.trim(chapterId)
    }, JOURNAL_TRIM_IDLE_MS)
  }

  /** Never fails: what could not be trimmed now is trimmed at the next opportunity. */
  async trim(chapterId: string, { fold = true } = {}): Promise<TrimOutcome | undefined> {
    const chapter = this.#chapters.get(chapterId)
    if (!chapter?.armed || chapter.running) return undefined
    chapter.running = true
    this.#clearTimer(chapter)
    try {
      // Only updates that the stored state holds can go, so it has to catch up first.
      if (fold && this.#database.read((connection) => hasUnfoldedJournal(connection, chapterId))) {
        await this.#fold(chapterId)
      }
      const outcome = await this.#database.writeTransaction((connection) =>
        trimChapterJournalToBounds(connection, chapterId),
      )
      if (outcome.withinBounds) chapter.armed = false
      return outcome
    } catch (error) {
      warnErrorMetadata('[chapter-documents] a journal stays too long', error, { ids: { chapterId } })
      return undefined
    } finally {
      chapter.running = false
    }
  }

  forget(chapterId: string): void {
    const chapter = this.#chapters.get(chapterId)
    if (chapter) this.#clearTimer(chapter)
    this.#chapters.delete(chapterId)
  }

  #clearTimer(chapter: Overgrown): void {
    if (chapter.timer !== undefined) this.#timers.clear(chapter.timer)
    chapter.timer = undefined
  }
}
