import { createHash } from 'node:crypto'

/** Whose request this is: the conversation, and the run or whatever else asks within it. */
export interface RequestIdentity {
  operationId: string
  conversationId?: string
}

/** This service keeps what belongs together on one machine, so that its prompt cache helps. */
export function openCodeHeaders(
  baseUrl: string,
  providerId: string,
  { conversationId, operationId }: RequestIdentity,
): Record<string, string> {
  const { hostname } = new URL(baseUrl)
  if (hostname !== 'opencode.ai' && !hostname.endsWith('.opencode.ai')) return {}
  const conversation = JSON.stringify([providerId, conversationId ?? operationId])
  return {
    'User-Agent': 'Larkspindle/1.0',
    'x-opencode-session': createHash('sha256').update(conversation).digest('hex'),
  }
}
