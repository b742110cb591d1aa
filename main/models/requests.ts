/*
 * Ties each request about model providers to a schema for its input and a function that does the
 * work. Changes share one path, a write transaction followed by a broadcast to the windows. The
 * two listings share another, which prepares the cached gateway catalog, starts a refresh without
 * waiting for it and then reads the database. The connection test takes neither path. Nothing is
 * answered until the registering function has been called with the database accessor.
 */
import { z } from 'zod'
import {
  CHAT_REASONING_REPLAY_SCOPES,
  CHAT_REASONING_REPLAYS,
  MODEL_PROVIDER_REASONING_EFFORTS,
  MODEL_PROVIDER_TYPES,
} from '../../shared/models/records.ts'
import { MODEL_WORKLOAD_PROFILES } from '../../shared/models/workload-profiles.ts'
import { answer, broadcastToAllWindows, noInput } from '../ipc/index.ts'
import { accountRuntime, type Connection, type DatabaseAccessor } from '../runtime/index.ts'
import { initGatewayModelCatalogCache, listGatewayModelCatalog } from './gateway/account-catalog.ts'
import { setGatewayModelReasoningEffort } from './gateway/reasoning-choices.ts'
import { testModelProviderConnection } from './providers/connection-test.ts'
import {
  createModelProvider,
  deleteModelProvider,
  listModelProviders,
  updateModelProvider,
} from './providers/repository.ts'
import { listWorkloadProfileStates, setWorkloadModelOverride } from './providers/selection.ts'

const text = z.string()
const flag = z.boolean().optional()

const providerInput = z.object({
  name: text,
  type: z.enum(MODEL_PROVIDER_TYPES),
  baseUrl: text.optional(),
  apiKey: text.optional(),
  defaultModel: text,
  supportsStreaming: flag,
  supportsToolCalling: flag,
  maxTokens: z.number().nullish(),
  reasoningEffort: z.enum(MODEL_PROVIDER_REASONING_EFFORTS).nullish(),
  contextWindowTokens: z.number().nullish(),
  supportVisual: flag,
  apiMode: z.enum(['chat_completions', 'responses']).optional(),
  supportsReasoningSummary: flag,
  supportsReasoningContinuation: flag,
  reasoningSummaryModes: z.array(text).optional(),
  chatReasoningReplay: z.enum(CHAT_REASONING_REPLAYS).optional(),
  chatReasoningReplayScope: z.enum(CHAT_REASONING_REPLAY_SCOPES).optional(),
})

/**
 * Exactly one of the two may be given. The other key is declared as undefined because an object
 * schema drops keys it doesn't know: an input with both would otherwise pass as an id, its draft
 * silently lost.
 */
const byId = z.object({ id: text, draft: z.undefined().optional() })
const byDraft = z.object({ id: z.undefined().optional(), draft: providerInput })

export function registerProviderHandlers(getDatabase: DatabaseAccessor): void {
  /** Other windows show the same providers. */
  async function change<T>(task: (connection: Connection) => T): Promise<T> {
    // The broadcast waits for the transaction, so windows that read again find the new state. A
    // task that throws rejects here, and nothing is announced.
    const result = await getDatabase().writeTransaction(task)
    broadcastToAllWindows('modelProvidersChanged')
    return result
  }

  /** From what is known. The backend is asked meanwhile, and pages hear when it has something new. */
  const readWithCatalog =
    <T>(read: (connection: Connection) => T) =>
    async (): Promise<T> => {
      if (accountRuntime.userId !== null) {
        // This has to be awaited: the workload profiles are worked out from the cached catalog
        // synchronously, within the read below.
        await initGatewayModelCatalogCache()
        // It may be out of reach, or offer no models at all.
        listGatewayModelCatalog().catch(() => {})
      }
      return getDatabase().read(read)
    }

  answer('modelProviderList', noInput, readWithCatalog(listModelProviders))
  answer('modelProviderWorkloadProfiles', noInput, readWithCatalog(listWorkloadProfileStates))
  answer(
    'modelProviderSetGatewayReasoningEffort',
    z.object({
      modelId: text,
      reasoningEffort: z.enum(MODEL_PROVIDER_REASONING_EFFORTS).nullable(),
      thinkingEnabled: z.boolean().nullish(),
    }),
    (input) => change((db) => setGatewayModelReasoningEffort(db, input)),
  )
  answer('modelProviderCreate', providerInput, (input) => change((db) => createModelProvider(db, input)))
  // The id is added after partial(), which would otherwise make it optional too.
  answer('modelProviderUpdate', providerInput.partial().extend({ id: text, clearApiKey: flag }), (input) =>
    change((db) => updateModelProvider(db, input)),
  )
  answer('modelProviderDelete', z.object({ id: text }), ({ id }) =>
    change((db) => deleteModelProvider(db, id)),
  )
  // Null or a blank id clears the choice. The profile states it returns are read inside the same
  // transaction, after the change.
  answer(
    'modelProviderSetWorkloadOverride',
    z.object({ profile: z.enum(MODEL_WORKLOAD_PROFILES), providerId: text.nullable() }),
    (input) => change((db) => setWorkloadModelOverride(db, input)),
  )
  answer('modelProviderTestConnection', z.union([byId, byDraft]), (input) =>
    testModelProviderConnection(getDatabase(), input),
  )
}
