import { contextWindowOf, type LearnedModelSize } from '../../../shared/models/window.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  type ModelProviderCredential,
  type ModelRunError,
  type NovelTextUsage,
  rememberModelSize,
  resolveOutputReserveTokens,
} from '../../models/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'

/** Of smaller requests, reports say little: frames and templates count for too much. */
const TELLING_TOKENS = 2000
/** A model that needs more or fewer tokens than this for each one estimated is not known to exist. */
const LEAST_FACTOR = 0.5
const MOST_FACTOR = 2.5
/** Less is no news, and not worth a write. */
const NEWS = 0.05

/**
 * How much of a conversation fits into one request to a model. What the author has entered is a claim: a server shows with
 * each answer, and with each refusal, how it counts and how much it takes.
 */
export class ModelRoom {
  readonly #database: LocalDatabase
  readonly #credential: ModelProviderCredential
  #learned: LearnedModelSize
  /** What a server reported of a request that it seems to have read only in part. */
  #suspectedWindow = 0

  constructor(database: LocalDatabase, credential: ModelProviderCredential) {
    this.#database = database
    this.#credential = credential
    this.#learned = credential.provider.learnedSizes?.[credential.modelId] ?? {}
  }

  /** Null while nobody knows; then requests go out as they are, until one is refused. */
  get windowTokens(): number | null {
    const { provider, modelId } = this.#credential
    return contextWindowOf({ ...provider, learnedSizes: { [modelId]: this.#learned } }, modelId)
  }

  get reserveTokens(): number {
    return resolveOutputReserveTokens(
      this.#credential.provider.parameters.maxTokens,
      this.windowTokens ?? undefined,
    )
  }

  /** In the model's own tokens. */
  tokensOf = (estimate: number): number => Math.ceil(estimate * (this.#learned.tokensPerEstimate ?? 1))

  async hearUsage(
    estimate: number,
    { promptTokens, cachedPromptTokens = 0 }: NovelTextUsage,
    hasPictures: boolean,
  ): Promise<void> {
    // Some servers leave out what they had in their cache.
    const read = cachedPromptTokens > promptTokens ? promptTokens + cachedPromptTokens : promptTokens
    if (read < TELLING_TOKENS || hasPictures) return
    if (promptTokens + cachedPromptTokens >= estimate * LEAST_FACTOR) {
      this.#suspectedWindow = 0
      await this.#learn({ tokensPerEstimate: Math.min(MOST_FACTOR, Math.max(LEAST_FACTOR, read / estimate)) })
    } else if (this.#suspectedWindow) {
      // Twice in a row: it drops the beginning of what is too long, without a word.
      await this.#learn({ windowTokens: Math.max(this.#suspectedWindow, read) })
    } else this.#suspectedWindow = read
  }

  /** After this, the same conversation makes a smaller request. */
  async hearRefusal(estimate: number, { sizes = {} }: ModelRunError): Promise<void> {
    const { windowTokens, requestTokens } = sizes
    const asked = requestTokens ?? this.tokensOf(estimate)
    const known = this.windowTokens ?? Number.POSITIVE_INFINITY
    if (windowTokens && windowTokens < known) {
      const tokensPerEstimate = requestTokens && requestTokens / estimate
      await this.#learn({ windowTokens, ...(tokensPerEstimate && { tokensPerEstimate }) })
    } else if (requestTokens && requestTokens > this.tokensOf(estimate) * (1 + NEWS))
      await this.#learn({ tokensPerEstimate: requestTokens / estimate })
    else await this.#learn({ windowTokens: Math.floor(Math.min(asked, known) * 0.8) })
  }

  async #learn(news: LearnedModelSize): Promise<void> {
    const isNews = (Object.keys(news) as (keyof LearnedModelSize)[]).some(
      (name) => Math.abs(news[name]! / (this.#learned[name] ?? Infinity) - 1) > NEWS,
    )
    if (!isNews) return
    this.#learned = { ...this.#learned, ...news }
    const { provider, modelId } = this.#credential
    await this.#database.writeTransaction(
      (db) => rememberModelSize(db, { providerId: provider.id, modelId }, this.#learned),
      'streamed',
    )
    // Pages show how full a conversation is.
    if (news.windowTokens) broadcastToAllWindows('modelProvidersChanged')
  }
}
