import { servingModel } from '../models/index.ts'
import { quillVane } from '../shell/index.ts'

export class NoModelError extends Error {}

interface NewConversation {
  /** Made by the page: tried again after a failure, it is the same conversation. */
  sessionId: string
  content: string
  language: string
}

/** Begins a conversation outside of novels, from a page that has no composer. Settles when the message is stored. */
export async function startConversation({ sessionId, content, language }: NewConversation): Promise<void> {
  const chosen = servingModel(await quillVane.listWorkloadModelProfiles(), 'daily_driver')
  if (!chosen) throw new NoModelError()
  await quillVane.createAiAssistantSession({ id: sessionId, scopeType: 'global', language })
  const { agentRunRegistry } = await import('./runs/index.ts')
  const model = { providerId: chosen.providerId, modelId: chosen.modelId }
  await agentRunRegistry.start({ sessionId, content, language, model })
}
