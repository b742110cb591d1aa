/**
 * Chinese texts for reading aloud and voice input. The Vietnamese texts are checked against these
 * keys, so a key added, renamed or removed here fails the type check there until it is changed to
 * match.
 */
export const voice = {
  'editor.readAloud.start': '朗读',
  'editor.readAloud.pause': '暂停朗读',
  'editor.readAloud.resume': '继续朗读',
  'editor.readAloud.stop': '停止朗读',
  'editor.readAloud.options': '{rate}×，语速和声音',
  'editor.readAloud.rate': '语速',
  'editor.readAloud.noVoice':
    '没能读出来。这台电脑也许没有装声音：在 Linux 上要装 speech-dispatcher 和 espeak-ng，在别的系统上从系统设置里添加。',
  'editor.readAloud.noVoiceFor':
    '这台电脑没有能读{language}的声音：在 Linux 上要装 speech-dispatcher 和 espeak-ng，在别的系统上从系统设置里添加。',
  'voice.start': '语音输入',
  'voice.stop': '停止语音输入',
  'voice.preparingModel': '正在准备语音输入',
  'voice.error.permission': '系统不让使用麦克风。请在系统设置里允许。',
  'voice.error.unsupported': '这台电脑听不懂这种语言。',
  'voice.error.model': '语音模型没能准备好。再试一次。',
  'voice.error.audio': '没有听到麦克风。看看它接好了没有。',
  'voice.error.crashed': '语音输入中断了。再试一次。',
}
