import { contextWindowOf, type LearnedModelSize } from '../../../shared/models/window.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  type ModelProviderCredential,
  type ModelRunError,
  type NovelTextUsage,
  rememberModelSize,
  resolveOutputReserveTokens,
} from '../../models/index.ts'
import { type LocalDatabase, registerAccountCache } from '../../runtime/index.ts'

/** Of smaller requests, reports say little: frames and templates count for too much. */
const TELLING_TOKENS = 2000
/** A model that needs more or fewer tokens than this for each one estimated is not known to exist. */
const LEAST_FACTOR = 0.5
const MOST_FACTOR = 2.5
/** Less is no news, and not worth a write. */
const NEWS = 0.05

/** By model: what its server reported of a request that it seems to have read only in part. */
const suspected = new Map<string, number>()
registerAccountCache(() => suspected.clear())

/** Of models of which nobody knows how much they read. */
const USUAL_WINDOW = 128_000

/** What the long texts of a novel may take of each request together, as this program estimates. */
export function roomForNovel({ provider, modelId }: ModelProviderCredential): number {
  const windowTokens = contextWindowOf(provider, modelId) ?? USUAL_WINDOW
  return windowTokens / 4 / (provider.learnedSizes?.[modelId]?.tokensPerEstimate ?? 1)
}

/**
 * How much of a conversation fits into one request to a model. What the author has entered is a claim: a server shows with
 * each answer, and with each refusal, how it counts and how much it takes.
 */
export class ModelRoom {
  readonly #database: LocalDatabase
  readonly #credential: ModelProviderCredential
  #learned: LearnedModelSize
  /** After refusals that name no number. It holds for this turn alone: something else may have been refused. */
  #guessedTokens = Number.POSITIVE_INFINITY
  readonly #model: string

  constructor(database: LocalDatabase, credential: ModelProviderCredential) {
    this.#database = database
    this.#credential = credential
    this.#model = `${credential.provider.id} ${credential.modelId}`
    this.#learned = credential.provider.learnedSizes?.[credential.modelId] ?? {}
  }

  /** Null while nobody knows; then requests go out as they are, until one is refused. */
  get windowTokens(): number | null {
    const { provider, modelId } = this.#credential
    const known = contextWindowOf({ ...provider, learnedSizes: { [modelId]: this.#learned } }, modelId)
    return Number.isFinite(this.#guessedTokens) ? this.#guessedTokens : known
  }

  get reserveTokens(): number {
    return resolveOutputReserveTokens(
      this.#credential.provider.parameters.maxTokens,
      this.windowTokens ?? undefined,
    )
  }

  /** In the model's own tokens. */
  tokensOf = (estimate: number): number => Math.ceil(estimate * (this.#learned.tokensPerEstimate ?? 1))

  /** What was entered may be wrong in either way; the server has the last word where it alone has spoken. */
  get isLearned(): boolean {
    return this.windowTokens !== this.#credential.provider.contextWindowTokens
  }

  async hearUsage(
    estimate: number,
    { promptTokens, cachedPromptTokens = 0 }: NovelTextUsage,
    hasPictures: boolean,
  ): Promise<void> {
    // Some servers leave out what they had in their cache.
    const read = cachedPromptTokens > promptTokens ? promptTokens + cachedPromptTokens : promptTokens
    if (read < TELLING_TOKENS || hasPictures) return
    // Its server was given more room since.
    if (read > (this.#learned.windowTokens ?? Infinity) * (1 + NEWS))
      await this.#learn({ windowTokens: undefined })
    if (promptTokens + cachedPromptTokens >= estimate * LEAST_FACTOR) {
      suspected.delete(this.#model)
      await this.#learn({ tokensPerEstimate: Math.min(MOST_FACTOR, Math.max(LEAST_FACTOR, read / estimate)) })
    } else if (suspected.has(this.#model)) {
      // Twice in a row: it drops the beginning of what is too long, without a word.
      await this.#learn({ windowTokens: Math.max(suspected.get(this.#model)!, read) })
    } else suspected.set(this.#model, read)
  }

  /** True when the same conversation makes a smaller request now. */
  async hearRefusal(estimate: number, { sizes = {} }: ModelRunError): Promise<boolean> {
    const { windowTokens, requestTokens } = sizes
    if (!windowTokens) {
      const asked = requestTokens ?? this.tokensOf(estimate)
      this.#guessedTokens = Math.floor(Math.min(asked, this.windowTokens ?? asked) * 0.8)
      return true
    }
    this.#guessedTokens = Number.POSITIVE_INFINITY
    const known = this.windowTokens ?? Number.POSITIVE_INFINITY
    const tokensPerEstimate = requestTokens ? requestTokens / estimate : undefined
    if (windowTokens < known)
      return this.#learn({ windowTokens, ...(tokensPerEstimate && { tokensPerEstimate }) })
    // It should have fitted, as this program counts.
    const isMiscounted = this.tokensOf(estimate) <= windowTokens
    return (
      isMiscounted &&
      this.#learn({ tokensPerEstimate: tokensPerEstimate ?? this.tokensOf(1.2 * 1000) / 1000 })
    )
  }

  /** Answers whether it was news. */
  async #learn(news: LearnedModelSize): Promise<boolean> {
    const names = Object.keys(news) as (keyof LearnedModelSize)[]
    const isNews = names.some((name) => {
      const [told, known] = [news[name], this.#learned[name]]
      return told === undefined || known === undefined ? told !== known : Math.abs(told / known - 1) > NEWS
    })
    if (!isNews) return false
    this.#learned = { ...this.#learned, ...news }
    const { provider, modelId } = this.#credential
    await this.#database.writeTransaction(
      (db) => rememberModelSize(db, { providerId: provider.id, modelId }, news),
      'streamed',
    )
    // Pages show how full a conversation is.
    if ('windowTokens' in news) broadcastToAllWindows('modelProvidersChanged')
    return true
  }
}
