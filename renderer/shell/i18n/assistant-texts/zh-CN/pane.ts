/**
 * Chinese texts for the assistant panel's width, size and conversation loading.
 */
export const pane = {
  'ai.assistant.resizeAssistantPanel': 'AI 助手的宽度',
  'ai.assistant.newConversation': '新会话',
  'ai.assistant.expand': '展开',
  'ai.assistant.minimize': '缩小',
  'ai.assistant.loadingLocalConversation': '正在打开会话…',
  'ai.assistant.loadFailed': '没能打开这个会话。',
}
