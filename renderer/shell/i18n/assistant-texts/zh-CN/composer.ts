/**
 * Chinese texts for the message box; the Vietnamese table takes its required keys from this
 * object.
 */
export const composer = {
  'ai.assistant.composer.label': '给助手的话',
  'ai.assistant.composer.placeholder': '接着说',
  'ai.assistant.composer.send': '发送',
  'ai.assistant.composer.stop': '停止',
  'ai.assistant.composer.sendFailed': '没有发出去，请再试一次。',
}
