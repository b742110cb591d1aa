/*
 * Japanese texts for reading a chapter aloud and for voice input, including the advice shown when
 * no voice is installed or the microphone fails.
 */
import type { voice as source } from '../zh-CN/voice.ts'

/**
 * The rate slot takes a bare number, since the × follows it in the text: 1.5 gives 1.5×. The names
 * speech-dispatcher and espeak-ng are Linux packages and stay untranslated.
 */
export const voice = {
  'editor.readAloud.start': '読み上げ',
  'editor.readAloud.pause': '読み上げを一時停止',
  'editor.readAloud.resume': '読み上げを再開',
  'editor.readAloud.stop': '読み上げを停止',
  'editor.readAloud.options': '{rate}×、速度と声',
  'editor.readAloud.rate': '速度',
  'editor.readAloud.noVoice':
    '読み上げられませんでした。このパソコンに音声がないのかもしれません。Linuxでは speech-dispatcher と espeak-ng を、ほかではシステム設定から追加してください。',
  'editor.readAloud.noVoiceFor':
    'このパソコンには{language}の音声がありません。Linuxでは speech-dispatcher と espeak-ng を、ほかではシステム設定から追加してください。',
  'voice.start': '音声入力',
  'voice.stop': '音声入力を停止',
  'voice.preparingModel': '音声入力を準備中',
  'voice.error.permission': 'マイクを使えません。システム設定で許可してください。',
  'voice.error.unsupported': 'このパソコンはこの言語を聞き取れません。',
  'voice.error.model': '音声モデルを準備できませんでした。もう一度お試しください。',
  'voice.error.audio': 'マイクから音が入りません。接続を確認してください。',
  'voice.error.crashed': '音声入力が止まりました。もう一度お試しください。',
} satisfies Record<keyof typeof source, string>
