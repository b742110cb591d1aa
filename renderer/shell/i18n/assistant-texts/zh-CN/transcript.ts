/**
 * The Chinese name of the conversation transcript, under a single key.
 */
export const transcript = {
  'ai.assistant.transcript': '对话',
}
