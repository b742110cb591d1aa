/*
 * Korean texts for reading aloud and voice input, with separate advice for a denied microphone, a
 * silent one, an unsupported language and a model that could not be prepared.
 */
import type { voice as source } from '../zh-CN/voice.ts'

/**
 * Two texts cover a lack of voices: noVoiceFor needs a {language} name, noVoice takes no value.
 * The × after {rate} is part of the text.
 */
export const voice = {
  'editor.readAloud.start': '읽어 주기',
  'editor.readAloud.pause': '읽기 일시 정지',
  'editor.readAloud.resume': '이어서 읽기',
  'editor.readAloud.stop': '읽기 중지',
  'editor.readAloud.options': '{rate}×, 속도와 목소리',
  'editor.readAloud.rate': '속도',
  'editor.readAloud.noVoice':
    '읽어 주지 못했습니다. 이 컴퓨터에 목소리가 없을 수 있습니다. Linux에서는 speech-dispatcher와 espeak-ng를 설치하고, 다른 시스템에서는 시스템 설정에서 추가하세요.',
  'editor.readAloud.noVoiceFor':
    '이 컴퓨터에는 {language} 목소리가 없습니다. Linux에서는 speech-dispatcher와 espeak-ng를 설치하고, 다른 시스템에서는 시스템 설정에서 추가하세요.',
  'voice.start': '음성 입력',
  'voice.stop': '음성 입력 중지',
  'voice.preparingModel': '음성 입력 준비 중',
  'voice.error.permission': '마이크를 쓸 수 없습니다. 시스템 설정에서 허용하세요.',
  'voice.error.unsupported': '이 컴퓨터는 이 언어를 받아쓰지 못합니다.',
  'voice.error.model': '음성 모델을 준비하지 못했습니다. 다시 시도하세요.',
  'voice.error.audio': '마이크 소리가 들리지 않습니다. 연결을 확인하세요.',
  'voice.error.crashed': '음성 입력이 멈췄습니다. 다시 시도하세요.',
} satisfies Record<keyof typeof source, string>
