/*
 * English texts for the assistant's pane, from its width and size to opening a conversation; keys
 * must match the zh-CN table.
 */
import type { pane as source } from '../zh-CN/pane.ts'

export const pane = {
  'ai.assistant.resizeAssistantPanel': 'AI assistant width',
  'ai.assistant.newConversation': 'New conversation',
  'ai.assistant.expand': 'Open as a page',
  'ai.assistant.minimize': 'Back to the side',
  'ai.assistant.loadingLocalConversation': 'Opening the conversation…',
  'ai.assistant.loadFailed': 'The conversation could not be opened.',
} satisfies Record<keyof typeof source, string>
