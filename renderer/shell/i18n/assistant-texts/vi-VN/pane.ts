/*
 * Vietnamese texts for the assistant panel: its width, the switch between side panel and full
 * page, and the opening of a conversation.
 */
import type { pane as source } from '../zh-CN/pane.ts'

export const pane = {
  'ai.assistant.resizeAssistantPanel': 'Độ rộng trợ lý AI',
  'ai.assistant.newConversation': 'Cuộc trò chuyện mới',
  'ai.assistant.expand': 'Mở thành trang',
  'ai.assistant.minimize': 'Thu về bên cạnh',
  'ai.assistant.loadingLocalConversation': 'Đang mở cuộc trò chuyện…',
  'ai.assistant.loadFailed': 'Không mở được cuộc trò chuyện này.',
} satisfies Record<keyof typeof source, string>
