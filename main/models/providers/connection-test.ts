import type { ConnectionFailure, ModelProviderConnectionTestResult } from '../../../shared/models/records.ts'
import type { ModelRequests } from '../../../shared/models/requests.ts'
import type { RefusalReason } from '../../../shared/requests/refusals.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Env, LocalDataWriteError, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { CONNECTION_TEST_MS } from '../limits.ts'
import { createProviderRoute } from '../transport/chain.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import { ModelRunError, StreamAdmissionError, unreachedError } from '../transport/failure.ts'
import { runErrorCodeOf } from '../transport/refusal.ts'
import { buildDraftProvider, getDefaultCredential, type ModelProviderCredential } from './repository.ts'

/** Two short questions, so that an author knows before the first real one whether address, key and model are right. */
export async function testModelProviderConnection(
  database: LocalDatabase,
  input: ModelRequests['modelProviderTestConnection']['input'],
  env: Env = systemEnv,
): Promise<ModelProviderConnectionTestResult> {
  const testedAt = env.now()
  try {
    // Behind the writes that wait, so that a provider saved a moment ago is seen.
    const credential = await database.writeTransaction((db) =>
      input.draft ? buildDraftProvider(input.draft, env) : getDefaultCredential(db, input.id),
    )
    const answer = await askBriefly(credential)
    return { ...(answer.ok ? await askWithTool(credential) : answer), testedAt }
  } catch (error) {
    return { ok: false, ...unsentReason(error), testedAt }
  }
}

async function askBriefly({
  apiKey,
  ...credential
}: ModelProviderCredential): Promise<Omit<ModelProviderConnectionTestResult, 'testedAt'>> {
  if (!apiKey) return { ok: false, reason: 'API_KEY_REQUIRED', message: 'API_KEY_REQUIRED' }
  const watch: RequestWatch = {}
  const route = createProviderRoute(
    { ...credential, apiKey },
    // An answer of one word is refused by models that take the limits of real ones.
    { watch, maxDurationMs: CONNECTION_TEST_MS, isTrial: true },
  )
  const { apiMode } = credential.provider
  const { url, body } = buildModelProviderConnectionProbe({
    apiMode,
    baseUrl: route.baseUrl,
    model: credential.modelId,
  })
  let response: Response
  try {
    response = await route.fetch(url, {
      method: 'POST',
      headers: { Authorization: `Bearer ${apiKey}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
  } catch (error) {
    if (error instanceof StreamAdmissionError)
      return { ok: false, reason: 'network_unavailable', message: 'No answer in time.' }
    const { code, message } = unreachedError(error as Error)
    return { ok: false, reason: code === 'invalid_request' ? 'ADDRESS_REFUSED' : code, message }
  }
  const { ok } = response
  const statusCode = watch.status ?? response.status
  await response.body?.cancel()
  if (ok) return { ok, statusCode, message: 'Connection succeeded.' }
  const reason = runErrorCodeOf(watch.refusal ?? { status: statusCode })
  return { ok, statusCode, reason, message: `Connection failed with status ${statusCode}.` }
}

const PING = {
  name: 'ping',
  description: 'Answers "pong".',
  inputSchema: { type: 'object', properties: { text: { type: 'string' } } },
  execute: () => Promise.resolve(null),
}

/** A model that has nothing to say to such a question has not refused it. */
const ANSWERED: readonly ConnectionFailure[] = [
  'provider_empty_completion',
  'output_limit',
  'content_filtered',
]
/** Failures that have nothing to do with what was asked. */
const ELSEWHERE: readonly ConnectionFailure[] = [
  'network_unavailable',
  'provider_quota_exhausted',
  'provider_unavailable',
  'scheduler_exhausted',
  'service_busy',
]

/** As conversations ask: many servers answer a plain question, and refuse whatever comes with tools. */
async function askWithTool({
  apiKey,
  ...credential
}: ModelProviderCredential): Promise<Omit<ModelProviderConnectionTestResult, 'testedAt'>> {
  const { streamNovelText } = await import('../stream/stream-text.ts')
  let statusCode: number | undefined
  let refusal: ModelRunError | undefined
  // The beginning of an answer is enough, and a model that thinks for long has not refused.
  const enough = new AbortController()
  const hear = () => enough.abort()
  await streamNovelText({
    credential: { ...credential, apiKey: apiKey! },
    messages: [{ role: 'user', content: 'ping' }],
    tools: [PING],
    isRepeatedByCaller: true,
    abortController: { signal: AbortSignal.any([enough.signal, AbortSignal.timeout(CONNECTION_TEST_MS)]) },
    wrapFetch: (send) => async (input, init) => {
      const response = await send(input, init)
      statusCode = response.status
      return response
    },
    onDelta: hear,
    onReasoning: hear,
    onToolCall: hear,
  }).catch((error: unknown) => {
    if (error instanceof ModelRunError && !ANSWERED.includes(error.code)) refusal = error
  })
  if (!refusal) return { ok: true, statusCode, message: 'Connection succeeded.' }
  const { code, message } = refusal
  const isElsewhere = ELSEWHERE.includes(code) && !/\btools?\b/i.test(message)
  return {
    ok: false,
    statusCode,
    reason: isElsewhere ? code : 'tools_refused',
    message: 'Tools were refused.',
  }
}

/** No temperature: current models refuse it. Some servers refuse answers of fewer than 16 tokens in their newer mode. */
export function buildModelProviderConnectionProbe({
  apiMode,
  baseUrl,
  model,
}: {
  apiMode?: string
  baseUrl: string
  model: string
}): { url: string; body: Record<string, unknown> } {
  const base = baseUrl.replace(/\/+$/, '')
  if (apiMode === 'responses') {
    const body = { model, input: 'ping', max_output_tokens: 16, stream: false, store: false }
    return { url: `${base}/responses`, body }
  }
  const messages = [{ role: 'user', content: 'ping' }]
  return { url: `${base}/chat/completions`, body: { model, messages, max_tokens: 1, stream: false } }
}

const UNSENT: Record<string, ConnectionFailure> = {
  KEY_STORE_LOCKED: 'KEY_STORE_LOCKED',
  VALIDATION_FAILED: 'INCOMPLETE',
  NOT_FOUND: 'INCOMPLETE',
}

/** Refusals of what the author has entered, which hold neither key nor header. */
function unsentReason(error: unknown): { reason: ConnectionFailure; message: string } {
  const cause = (error instanceof LocalDataWriteError ? error.cause : error) as Error
  if (cause instanceof AppIpcError) {
    const { reason } = (cause.details ?? {}) as { reason?: RefusalReason }
    return {
      reason: reason === 'key_unfit' ? 'KEY_UNFIT' : (UNSENT[cause.code] ?? 'unknown_error'),
      message: cause.message,
    }
  }
  const { code, message } = unreachedError(cause)
  return { reason: code === 'invalid_request' ? 'ADDRESS_REFUSED' : code, message }
}
