import * as Y from 'yjs'
import { bodyOf, readBody } from '../../../shared/document/index.ts'
import type { StorageTrouble } from '../../../shared/requests/index.ts'
import { registerEditorSave } from '../../shell/index.ts'
import { type ChapterApi, isConnectionStale, isRecoveryRequired, storageTroubleOf } from './chapter-api.ts'
import { keepText } from './kept-text.ts'
import { tellSaved } from './other-windows.ts'

/**
 * How far a chapter's text is on its way to the disk. "dirty": it waits, and nobody is saving it just now. "overdue":
 * the main process has said nothing about it for seconds.
 */
export type ChapterSaveStatus = 'dirty' | 'saving' | 'overdue' | 'saved' | 'error' | 'recovery_required'

/** Milliseconds between the attempts of one call. */
export const DEFAULT_RETRY_DELAYS_MS: readonly number[] = [250, 1000, 3000]
/**
 * Milliseconds between runs while something stays unsaved; the last one repeats. However long the disk was full, what
 * stands in the window alone is safe soon after there is room.
 */
const RUN_DELAYS_MS = [2000, 5000]
/** A write takes milliseconds. Whoever writes on for longer without an answer must know that nothing is saved. */
const OVERDUE_AFTER_MS = 4000

interface Entry {
  clientUpdateId: string
  bytes: Uint8Array
  /** Counts what was written in this chapter; of joined texts it is the earliest. */
  writtenAs: number
  /** From then on the id stands for these bytes, whatever became of them. */
  wasSent: boolean
  isStaged: boolean
  hasFailed: boolean
}

/** The editor that shows the chapter. It knows how to connect, and wants to know how saving goes. */
export interface OutboxEditor {
  doc: Y.Doc
  /** Answers the token of a connection made anew, or undefined when there is none to be had. */
  connect: () => Promise<string | undefined>
  /** `trouble`: why the latest attempt failed, where that is known. */
  onStatusChange?: (status: ChapterSaveStatus, trouble?: StorageTrouble) => void
  onPendingChange?: (hasPending: boolean) => void
  onSaved?: (journaledAt: number) => void
  onDeleted?: () => void
}

type Outcome = 'done' | 'stale' | 'failed'

/**
 * Everything written in one chapter that the main process has not acknowledged yet. It outlives the editor:
 * what is left when an author leaves goes out under its old ids, through the next editor's connection or one
 * of its own, so nothing is sent twice and nothing is forgotten.
 */
export class ChapterEditOutbox {
  readonly chapterId: string
  readonly #api: ChapterApi
  readonly #retryDelays: readonly number[]
  readonly #entries = new Map<string, Entry>()
  readonly #unregisterSave: () => void
  readonly #onIdle: () => void
  #written = 0
  /** Asked anew whenever something has been saved. */
  readonly #waiting = new Set<() => void>()
  #editor: OutboxEditor | undefined
  #token: string | undefined
  /** The text of what is unsaved, should its chapter be deleted. */
  #replica: Y.Doc | undefined
  #needsRecovery = false
  #trouble: StorageTrouble | undefined
  #isDeleted = false
  #running: Promise<void> | undefined
  #isAskedAgain = false
  #failedRuns = 0
  #nextRun: ReturnType<typeof setTimeout> | undefined
  #isOverdue = false
  /** Runs while something waits to be saved, and anew with whatever is. */
  #untilOverdue: ReturnType<typeof setTimeout> | undefined
  #lastJournaledAt = 0
  #reported: { status?: ChapterSaveStatus; hasPending?: boolean } = {}

  constructor(
    chapterId: string,
    api: ChapterApi,
    { retryDelaysMs = DEFAULT_RETRY_DELAYS_MS, onIdle = () => {} } = {},
  ) {
    this.chapterId = chapterId
    this.#api = api
    this.#retryDelays = retryDelaysMs
    this.#onIdle = onIdle
    this.#unregisterSave = registerEditorSave(() => this.save())
  }

  /** What the main process may not have, in the order in which it was written. */
  get unsaved(): Uint8Array[] {
    return [...this.#entries.values()].map(({ bytes }) => bytes)
  }

  attach(editor: OutboxEditor): void {
    this.#editor = editor
    this.#reported = {}
    // Whoever opens a chapter that has come back writes in it.
    this.#isDeleted = false
    // An earlier editor has left something that is not saved yet.
    if (this.#entries.size > 0) this.#report()
  }

  /** Ends the editor's part. Resolves when nothing under way needs its connection any more. */
  async detach(editor: OutboxEditor, token: string | undefined): Promise<void> {
    if (this.#editor === editor) this.#editor = undefined
    await this.#running
    if (token !== undefined && this.#token === token) this.#token = undefined
    this.#endWhenIdle()
  }

  /** A connection has been made, with all that the main process holds. */
  connected(token: string): void {
    this.#token = token
    this.#needsRecovery = false
    if (this.#entries.size > 0) void this.#run()
  }

  add(bytes: Uint8Array): void {
    if (this.#isDeleted) return
    const isFirst = this.#entries.size === 0
    this.#enter(bytes, ++this.#written)
    if (isFirst) this.#awaitAnswer()
    this.#replica = this.#editor?.doc ?? this.#replica
    // Without a connection the editor is already making one.
    if (this.#token !== undefined) void this.#run()
    this.#report()
  }

  #enter(bytes: Uint8Array, writtenAs: number): void {
    const clientUpdateId = crypto.randomUUID()
    this.#entries.set(clientUpdateId, {
      clientUpdateId,
      bytes,
      writtenAs,
      wasSent: false,
      isStaged: false,
      hasFailed: false,
    })
  }

  /**
   * Resolves when everything written so far is durable, and rejects when that is not to be had now. What is written
   * meanwhile is not waited for: an author may never pause.
   */
  async save(): Promise<void> {
    // What was typed last reaches the document only when the editor has finished its update.
    await new Promise((resolve) => setTimeout(resolve))
    const last = this.#written
    const isSaved = () => [...this.#entries.values()].every(({ writtenAs }) => writtenAs > last)
    if (!isSaved()) await Promise.race([this.#run(), this.#until(isSaved)])
    if (!isSaved()) throw new Error('EDITOR_SAVE_FAILED')
  }

  #awaitAnswer(): void {
    clearTimeout(this.#untilOverdue)
    this.#isOverdue = false
    if (this.#entries.size === 0) return
    this.#untilOverdue = setTimeout(() => {
      this.#isOverdue = true
      this.#report()
    }, OVERDUE_AFTER_MS)
  }

  #until(isSaved: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const ask = () => {
        if (!isSaved()) return
        this.#waiting.delete(ask)
        resolve()
      }
      this.#waiting.add(ask)
    })
  }

  /** The chapter is gone, and what it had not saved will never be: its whole text is kept aside. */
  abandon(): void {
    this.#isDeleted = true
    if (this.#entries.size > 0) {
      if (this.#replica) keepText(this.chapterId, readBody(bodyOf(this.#replica)).plainText)
      // No advice helps any more, neither to wait nor to make room on the disk.
      this.#editor?.onStatusChange?.('dirty')
    }
    this.#entries.clear()
    this.#awaitAnswer()
    // Should the chapter come back, nobody may go on in a copy that holds what was never saved.
    const replica = this.#editor?.doc ?? this.#replica
    replica?.destroy()
    this.#needsRecovery = false
    clearTimeout(this.#nextRun)
    this.#editor?.onDeleted?.()
    this.#endWhenIdle()
  }

  /** One run at a time: whoever asks during a run makes it go round once more. */
  #run(): Promise<void> {
    this.#isAskedAgain = true
    clearTimeout(this.#nextRun)
    return (this.#running ??= this.#drive().finally(() => {
      this.#running = undefined
      this.#afterRun()
    }))
  }

  async #drive(): Promise<void> {
    let borrowed: string | undefined
    const connect = async () => {
      if (this.#editor) return await this.#editor.connect()
      return (borrowed = await this.#borrowConnection())
    }
    let token = this.#needsRecovery ? await connect() : (this.#token ?? (await connect()))
    let hasReconnected = false
    while (this.#isAskedAgain && token !== undefined && !this.#needsRecovery) {
      this.#isAskedAgain = false
      const outcome = await this.#saveAll(token)
      if (outcome === 'done') continue
      if (outcome === 'failed' || hasReconnected) break
      hasReconnected = true
      this.#isAskedAgain = true
      token = this.#token !== undefined && this.#token !== token ? this.#token : await connect()
    }
    this.#isAskedAgain = false
    if (borrowed !== undefined) this.#giveBack(borrowed)
  }

  async #borrowConnection(): Promise<string | undefined> {
    try {
      const { connectionToken } = await this.#api.connectChapterYjs({ chapterId: this.chapterId })
      this.#needsRecovery = false
      return connectionToken
    } catch (error) {
      console.error(`[chapter-outbox] no connection to save chapter ${this.chapterId}`, error)
      return undefined
    }
  }

  #giveBack(connectionToken: string): void {
    this.#api.disconnectChapterYjs({ chapterId: this.chapterId, connectionToken }).catch(() => {})
  }

  /**
   * Stages strictly in the order of writing, and at once all that has come while the disk was busy. Each text is
   * committed while the next one is staged, and a commit that fails does not hold up the others.
   */
  async #saveAll(token: string): Promise<Outcome> {
    const commits: Promise<void>[] = []
    let outcome: Outcome = 'done'
    for (const entry of this.#entries.values()) {
      // What they have become comes last.
      if (!entry.wasSent && this.#joinWaiting()) continue
      if (!entry.isStaged) {
        entry.wasSent = true
        outcome = await this.#stage(entry, token)
        if (!this.#entries.has(entry.clientUpdateId)) break
        entry.isStaged = outcome === 'done'
        entry.hasFailed = outcome !== 'done'
        this.#report()
        if (outcome !== 'done') break
      }
      commits.push(this.#finish(entry, token))
    }
    await Promise.all(commits)
    return outcome
  }

  /** Makes one update of those that wait to be sent; false when there is nothing to join. */
  #joinWaiting(): boolean {
    const waiting = [...this.#entries.values()].filter(({ wasSent }) => !wasSent)
    if (waiting.length < 2) return false
    for (const { clientUpdateId } of waiting) this.#entries.delete(clientUpdateId)
    this.#enter(Y.mergeUpdates(waiting.map(({ bytes }) => bytes)), waiting[0]!.writtenAs)
    return true
  }

  async #finish(entry: Entry, token: string): Promise<void> {
    const journaledAt = await this.#commit(entry, token)
    if (!this.#entries.has(entry.clientUpdateId)) return
    entry.hasFailed = journaledAt === undefined
    if (journaledAt !== undefined) {
      this.#lastJournaledAt = Math.max(this.#lastJournaledAt, journaledAt)
      this.#entries.delete(entry.clientUpdateId)
      this.#awaitAnswer()
      tellSaved(this.chapterId)
      this.#failedRuns = 0
      for (const ask of this.#waiting) ask()
    }
    this.#report()
  }

  async #stage({ clientUpdateId, bytes }: Entry, connectionToken: string): Promise<Outcome> {
    const { chapterId } = this
    for (let attempt = 0; ; attempt++) {
      try {
        await this.#api.stageChapterYjsUpdate({
          chapterId,
          connectionToken,
          clientUpdateId,
          updateBytes: bytes,
        })
        return 'done'
      } catch (error) {
        if (isConnectionStale(error)) return 'stale'
        this.#needsRecovery = isRecoveryRequired(error)
        this.#trouble = storageTroubleOf(error)
        if (this.#needsRecovery || !(await this.#waitToRetry(attempt))) {
          console.error('[chapter-outbox] an update could not be staged', error)
          return 'failed'
        }
      }
    }
  }

  async #commit({ clientUpdateId }: Entry, connectionToken: string): Promise<number | undefined> {
    const { chapterId } = this
    for (let attempt = 0; ; attempt++) {
      try {
        const ack = await this.#api.commitChapterYjsUpdate({ chapterId, connectionToken, clientUpdateId })
        return ack.journaledAt
      } catch (error) {
        this.#trouble = storageTroubleOf(error)
        if (!(await this.#waitToRetry(attempt))) {
          console.error('[chapter-outbox] an update could not be committed', error)
          return undefined
        }
      }
    }
  }

  /** False when the call has had all its attempts. */
  async #waitToRetry(attempt: number): Promise<boolean> {
    const delay = this.#retryDelays[attempt]
    if (delay === undefined || this.#isDeleted) return false
    await new Promise((resolve) => setTimeout(resolve, delay))
    return !this.#isDeleted
  }

  #afterRun(): void {
    if (this.#entries.size === 0) {
      this.#endWhenIdle()
      return
    }
    if (this.#isAskedAgain) {
      void this.#run()
      return
    }
    const delay = RUN_DELAYS_MS[Math.min(this.#failedRuns, RUN_DELAYS_MS.length - 1)]
    this.#failedRuns += 1
    this.#nextRun = setTimeout(() => void this.#run(), delay)
    this.#report()
    void this.#abandonIfDeleted()
  }

  async #abandonIfDeleted(): Promise<void> {
    const chapter = await this.#api.getChapter({ id: this.chapterId }).catch(() => undefined)
    // Restored since, it is another one.
    const isGone = chapter === null || (chapter !== undefined && chapter.id !== this.chapterId)
    if (isGone && !this.#isDeleted) this.abandon()
  }

  #endWhenIdle(): void {
    if (this.#editor || this.#running || this.#entries.size > 0) return
    this.#replica = undefined
    this.#unregisterSave()
    this.#onIdle()
  }

  #status(): ChapterSaveStatus {
    if (this.#needsRecovery) return 'recovery_required'
    if (this.#entries.size === 0) return 'saved'
    if ([...this.#entries.values()].some(({ hasFailed }) => hasFailed)) return 'error'
    if (this.#isOverdue) return 'overdue'
    return this.#running ? 'saving' : 'dirty'
  }

  #report(): void {
    const hasPending = this.#entries.size > 0
    if (hasPending !== this.#reported.hasPending) {
      this.#reported.hasPending = hasPending
      this.#editor?.onPendingChange?.(hasPending)
      if (!hasPending && this.#lastJournaledAt > 0) this.#editor?.onSaved?.(this.#lastJournaledAt)
    }
    const status = this.#status()
    if (status !== this.#reported.status) {
      this.#reported.status = status
      this.#editor?.onStatusChange?.(status, this.#trouble)
    }
  }
}

const outboxes = new Map<string, ChapterEditOutbox>()

/** The one outbox of a chapter in this page. */
export function outboxOf(chapterId: string, api: ChapterApi): ChapterEditOutbox {
  let outbox = outboxes.get(chapterId)
  if (!outbox) {
    outbox = new ChapterEditOutbox(chapterId, api, { onIdle: () => outboxes.delete(chapterId) })
    outboxes.set(chapterId, outbox)
  }
  return outbox
}
