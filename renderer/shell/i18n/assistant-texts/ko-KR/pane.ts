/*
 * Names the assistant pane's controls in Korean, along with its loading and load-failure notices.
 */
import type { pane as source } from '../zh-CN/pane.ts'

/**
 * A key added to the zh-CN pane table breaks compilation here until it is translated.
 */
export const pane = {
  'ai.assistant.resizeAssistantPanel': 'AI 도우미 너비',
  'ai.assistant.newConversation': '새 대화',
  'ai.assistant.expand': '페이지로 열기',
  'ai.assistant.minimize': '옆으로 되돌리기',
  'ai.assistant.loadingLocalConversation': '대화를 여는 중…',
  'ai.assistant.loadFailed': '이 대화를 열지 못했습니다.',
} satisfies Record<keyof typeof source, string>
