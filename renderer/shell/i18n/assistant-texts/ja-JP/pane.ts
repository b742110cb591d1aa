/*
 * Japanese labels for the assistant panel: its width, opening it as a page or returning it to the
 * side, and loading a conversation.
 */
import type { pane as source } from '../zh-CN/pane.ts'

export const pane = {
  'ai.assistant.resizeAssistantPanel': 'AIアシスタントの幅',
  'ai.assistant.newConversation': '新しい会話',
  'ai.assistant.expand': 'ページで開く',
  'ai.assistant.minimize': '横に戻す',
  'ai.assistant.loadingLocalConversation': '会話を開いています…',
  'ai.assistant.loadFailed': 'この会話を開けませんでした。',
} satisfies Record<keyof typeof source, string>
