import { setTimeout as delay } from 'node:timers/promises'
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect'
import { STORAGE_LIMIT_BYTES } from '../limits.ts'
import type { Pictures } from '../pictures/pictures.ts'
import { beginDataset, beginGeneration, cleanUp, type Copies } from './copies.ts'

/** What happens to clouds and lines now and then, at a test's word. */
export class CloudSwitches {
  readonly #copies: Copies
  readonly #pictures: Pictures
  /** Milliseconds from each call to its answer. */
  answerDelay = 0
  /** Whether an answer gets lost, although the call has done its work. */
  losesAnswer: (method: string) => boolean = () => false
  /** Whether a call does not even arrive. */
  isOut: (method: string) => boolean = () => false
  /** What one account may store. With 0 every cloud is full. */
  storageLimitBytes = STORAGE_LIMIT_BYTES
  /** How often each method was called. */
  readonly calls = new Map<string, number>()

  constructor(copies: Copies, pictures: Pictures) {
    this.#copies = copies
    this.#pictures = pictures
  }

  /** The cloud loses all that it holds of an account, and begins anew. */
  beginDataset(accountId: string): void {
    beginDataset(this.#copies.of(accountId))
  }

  beginGeneration(accountId: string): void {
    beginGeneration(this.#copies.of(accountId))
  }

  /** The cloud forgets what was deleted long ago, and with it that it ever was there. */
  cleanUp(accountId: string): void {
    cleanUp(this.#copies.of(accountId))
  }

  /** The cloud loses a single row, and its feed no longer tells of it. */
  loseRow(accountId: string, entityType: string, localId: string): void {
    this.#copies
      .of(accountId)
      .prepare('DELETE FROM entities WHERE entity_type = ? AND local_id = ?')
      .run(entityType, localId)
  }

  loseText(accountId: string, chapterId: string): void {
    this.#copies.of(accountId).prepare('DELETE FROM updates WHERE chapter_id = ?').run(chapterId)
  }

  /** The cloud loses what a chapter's updates say, and still names them. */
  loseBytes(accountId: string, chapterId: string): void {
    this.#copies.of(accountId).prepare("UPDATE updates SET bytes = x'' WHERE chapter_id = ?").run(chapterId)
  }

  losePicture(accountId: string, key: string): void {
    this.#pictures.remove(accountId, key)
  }

  /** From now on pictures take a while to go. Answers what ends that. */
  deletePicturesSlowly(): () => void {
    return this.#pictures.removeSlowly()
  }

  readonly interceptor: Interceptor = (next) => async (request) => {
    const { name } = request.method
    this.calls.set(name, (this.calls.get(name) ?? 0) + 1)
    const lost = () => new ConnectError('the line is broken', Code.Unavailable)
    if (this.isOut(name)) throw lost()
    const answer = await next(request)
    if (this.answerDelay > 0) await delay(this.answerDelay)
    if (this.losesAnswer(name)) throw lost()
    return answer
  }
}
