import type { AiAssistantSession, ModelChoice } from '../../../shared/assistant/index.ts'
import { listModelProviders } from '../../models/index.ts'
import type { Connection } from '../../runtime/index.ts'

/**
 * The model that a conversation goes on with, whatever its author has chosen elsewhere. Of one that its server didn't know,
 * only the server is left: the next message takes what the author has entered there by then.
 */
export function modelOfSession(
  connection: Connection,
  { modelProviderId: providerId, modelId }: AiAssistantSession,
): ModelChoice | null {
  if (providerId === null) return null
  const entered = () => listModelProviders(connection).find(({ id }) => id === providerId)?.defaultModel ?? ''
  return { providerId, modelId: modelId ?? entered() }
}
