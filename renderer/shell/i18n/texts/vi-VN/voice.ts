/*
 * Supplies the Vietnamese texts for reading aloud and for voice input, with a separate message for
 * each way voice input can fail. Its keys are held to those of the Chinese texts by type alone.
 */
import type { voice as source } from '../zh-CN/voice.ts'

/**
 * {rate} is not among the amounts that interpolate formats, so 1.5 shows as "1.5×", without a
 * Vietnamese decimal comma. The two Linux package names must stay exactly as they are installed.
 */
export const voice = {
  'editor.readAloud.start': 'Đọc to',
  'editor.readAloud.pause': 'Tạm dừng đọc',
  'editor.readAloud.resume': 'Đọc tiếp',
  'editor.readAloud.stop': 'Dừng đọc',
  'editor.readAloud.options': '{rate}×, tốc độ và giọng',
  'editor.readAloud.rate': 'Tốc độ',
  'editor.readAloud.noVoice':
    'Không đọc được. Có thể máy này chưa có giọng đọc: trên Linux hãy cài speech-dispatcher và espeak-ng, trên hệ khác thêm giọng trong cài đặt hệ thống.',
  'editor.readAloud.noVoiceFor':
    'Máy này chưa có giọng đọc cho ngôn ngữ này: {language}. Trên Linux hãy cài speech-dispatcher và espeak-ng, trên hệ khác thêm giọng trong cài đặt hệ thống.',
  'voice.start': 'Nhập bằng giọng nói',
  'voice.stop': 'Dừng nhập bằng giọng nói',
  'voice.preparingModel': 'Đang chuẩn bị nhập bằng giọng nói',
  'voice.error.permission': 'Hệ thống không cho dùng micrô. Hãy cho phép trong cài đặt hệ thống.',
  'voice.error.unsupported': 'Máy này không ghi được ngôn ngữ này.',
  'voice.error.model': 'Mô hình giọng nói chưa sẵn sàng. Hãy thử lại.',
  'voice.error.audio': 'Không có tiếng từ micrô. Hãy xem micrô đã cắm chưa.',
  'voice.error.crashed': 'Nhập bằng giọng nói đã dừng. Hãy thử lại.',
} satisfies Record<keyof typeof source, string>
