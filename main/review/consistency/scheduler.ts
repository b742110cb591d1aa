import { inSilence } from '../../assistant/index.ts'
import { generateStructuredNovelOutput, type ModelProviderCredential } from '../../models/index.ts'
import { canonicalizeProviderBaseUrl } from '../../network/index.ts'
import {
  type LocalDatabase,
  logErrorMetadata,
  runtimeAdmissionGate,
  systemEnv,
  type WorkLease,
} from '../../runtime/index.ts'
import { consistencyReviewPayloadSchema } from './answer.ts'
import { type AskForFindings, executeJob, NotNowError, SignedOutError } from './execute.ts'
import { finishJob, nextPendingJob, nextReviewTime, type ReviewJob } from './jobs.ts'
import { reviewMessages } from './prompt.ts'

/** A start has better things to do. */
const FIRST_LOOK_MS = 5000
/** While the program is about to go down, or nobody is signed in at the backend. */
const RETRY_MS = 10_000
/** Timers can't wait longer than some weeks, and a clock may be set. */
const LONGEST_WAIT_MS = 10 * 60_000

/** Reviews one chapter after another, for as long as an account is open. */
export class ReviewScheduler {
  readonly #database: LocalDatabase
  readonly #ending = new AbortController()
  #isAtWork = false
  #isSignalled = false
  #timer: NodeJS.Timeout | undefined
  #lease: WorkLease | undefined
  #asked: Pick<ReviewJob, 'projectId' | 'chapterId'> | undefined

  constructor(database: LocalDatabase) {
    this.#database = database
    this.#wakeIn(FIRST_LOOK_MS)
  }

  /** The chapter that a model is reading right now. */
  get chapterInReview(): Pick<ReviewJob, 'projectId' | 'chapterId'> | undefined {
    return this.#asked
  }

  /** There may be something to do. */
  signal(): void {
    this.#isSignalled = true
    if (this.#isAtWork || this.#ending.signal.aborted) return
    this.#isAtWork = true
    void this.#drain()
      .catch((error: unknown) => {
        if (this.#ending.signal.aborted) return
        logErrorMetadata('[review] Chapters wait for their review', error)
        // A full disk has room again some time.
        this.#wakeIn(LONGEST_WAIT_MS)
      })
      .finally(() => (this.#isAtWork = false))
  }

  /** What is not done stays to be done when the account is opened again. */
  dispose(): void {
    this.#ending.abort()
    clearTimeout(this.#timer)
    this.#release()
  }

  async #drain(): Promise<void> {
    const hasThrown = new Set<string>()
    const awaitsSignIn = new Set<string>()
    while (this.#isSignalled) {
      this.#isSignalled = false
      awaitsSignIn.clear()
      let job: ReviewJob | null
      while ((job = this.#database.read((db) => nextPendingJob(db, systemEnv.now(), awaitsSignIn)))) {
        const { id } = job
        try {
          await executeJob(this.#database, job, this.#ask)
        } catch (error) {
          if (error instanceof SignedOutError && !this.#ending.signal.aborted) {
            awaitsSignIn.add(id)
            continue
          }
          if (error instanceof NotNowError || this.#ending.signal.aborted) return this.#wakeIn(RETRY_MS)
          logErrorMetadata('[review] A chapter could not be reviewed', error, { ids: { job: id } })
          // One that always fails must not keep the others waiting.
          if (hasThrown.has(id))
            await this.#database.writeTransaction((db) =>
              finishJob(db, id, { status: 'review_failed', failureDetail: 'unknown_error' }),
            )
          hasThrown.add(id)
        }
      }
    }
    const next = this.#database.read(nextReviewTime)
    const soonest = awaitsSignIn.size > 0 ? RETRY_MS : 0
    if (next !== null) this.#wakeIn(Math.min(Math.max(next - systemEnv.now(), soonest), LONGEST_WAIT_MS))
  }

  readonly #ask: AskForFindings = async (credential, job, readInput) => {
    const ending = this.#ending.signal
    const ask = async (signal: AbortSignal) => {
      // Behind an answer the author may have written on, or want no review any longer.
      const input = await readInput()
      if (!input) return null
      signal.throwIfAborted()
      const lease = runtimeAdmissionGate.enter('consistency_review')
      if (!lease) throw new NotNowError()
      this.#lease = lease
      this.#asked = { projectId: job.projectId, chapterId: job.chapterId }
      try {
        const { findings } = await generateStructuredNovelOutput({
          credential,
          messages: reviewMessages(input),
          outputSchema: consistencyReviewPayloadSchema,
          gatewayContext: { operationId: `review:${job.id}` },
          abortController: { signal },
        })
        return findings
      } finally {
        this.#release()
      }
    }
    try {
      return await (answersOneAtATime(credential) ? inSilence(ending, ask) : ask(ending))
    } catch (error) {
      throw ending.aborted ? new NotNowError() : error
    }
  }

  #release(): void {
    this.#lease?.release()
    this.#lease = undefined
    this.#asked = undefined
  }

  #wakeIn(delay: number): void {
    clearTimeout(this.#timer)
    if (this.#ending.signal.aborted) return
    this.#timer = setTimeout(() => this.signal(), delay)
    this.#timer.unref()
  }
}

/** The backend's models, and those on this computer: there an answer to the author would have to wait. */
const answersOneAtATime = ({ provider }: ModelProviderCredential): boolean =>
  provider.source === 'gateway' || canonicalizeProviderBaseUrl(provider.baseUrl).policy === 'loopback-http'
