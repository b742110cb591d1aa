/*
 * Names the Thai pane controls for width, new conversation, full page and back to the side, plus
 * loading messages.
 */
import type { pane as source } from '../zh-CN/pane.ts'

/**
 * Keys must match the zh-CN pane table exactly.
 */
export const pane = {
  'ai.assistant.resizeAssistantPanel': 'ความกว้างของผู้ช่วย AI',
  'ai.assistant.newConversation': 'การสนทนาใหม่',
  'ai.assistant.expand': 'เปิดเต็มหน้า',
  'ai.assistant.minimize': 'ย่อกลับไปด้านข้าง',
  'ai.assistant.loadingLocalConversation': 'กำลังเปิดการสนทนา…',
  'ai.assistant.loadFailed': 'เปิดการสนทนานี้ไม่ได้',
} satisfies Record<keyof typeof source, string>
