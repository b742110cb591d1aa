/*
 * Gives the Japanese wording for two groups of assistant settings: the author's memory that
 * applies across works, and how many conversations are kept. The memory texts cover switching it
 * on, editing entries and showing where an entry came from. The conversation texts warn before a
 * lower limit leads to deletions. The imported type contributes the key set alone and vanishes
 * when compiled.
 */
import type { assistantSettings as source } from '../zh-CN/assistant-settings.ts'

/**
 * Origins come as a short label and a longer `Detail` text, but `authorEvidence` and
 * `projectEvidence` share `evidenceDetail`. That text and `changedDetail` speak of "the following
 * words", so the quoted source has to come after them. In the limit dialog {limit} is what stays
 * and {count} what goes: with 20 and 5, the question asks about keeping 20 and the consequence
 * announces 5 deletions, which happen only when the next conversation starts.
 */
export const assistantSettings = {
  'settings.aiMemory.toggleLabel': '作者の記憶を使う',
  'settings.aiMemory.privacyDescription': '会話しているモデルにだけ送られます。',
  'settings.aiMemory.enabledDescription':
    'アシスタントはどの作品でもこれに従い、覚えるよう頼んだことを保存します。',
  'settings.aiMemory.disabledDescription':
    'アシスタントは読み取りも追加もしません。保存済みの記憶は残ります。',
  'settings.aiMemory.manageTitle': '作者の記憶',
  'settings.aiMemory.manageDescription': 'すべての作品に共通する希望です。',
  'settings.aiMemory.manage': '表示と編集',
  'settings.aiMemory.summaryLoading': '読み込み中…',
  'settings.aiMemory.summaryUnavailable': '今は記憶を読み込めません。',
  'settings.aiMemory.countSummary': '{count}件、{used}/{max}文字',
  'settings.aiMemory.empty': 'まだ記憶はありません。',
  'settings.aiMemory.add': '記憶を追加',
  'settings.aiMemory.content': '記憶の内容',
  'settings.aiMemory.placeholder': '例：夢の場面は書かない',
  'settings.aiMemory.addFailed': 'この記憶を保存できませんでした。もう一度お試しください。',
  'settings.aiMemory.editFailed': '変更を保存できませんでした。もう一度お試しください。',
  'settings.aiMemory.isGone':
    'この記憶は別の場所で削除されました。入力した内容を残すには、もう一度保存してください。',
  'settings.aiMemory.deleteFailed': 'この記憶を削除できませんでした。もう一度お試しください。',
  'settings.aiMemory.deleteQuestion': 'この記憶を削除しますか？',
  'settings.aiMemory.source.label': '出どころ',
  'settings.aiMemory.source.unknown': '不明',
  'settings.aiMemory.source.manual': '自分で書いたもの',
  'settings.aiMemory.source.authorEvidence': 'アシスタントが作者の言葉から記録',
  'settings.aiMemory.source.projectEvidence': 'アシスタントが作品の資料から記録',
  'settings.aiMemory.source.changed': '元の言葉はその後変更されました',
  'settings.aiMemory.source.unavailable': '元の言葉はもうありません',
  'settings.aiMemory.source.unknownDetail': '別の端末、または以前のバージョンから来た可能性があります。',
  'settings.aiMemory.source.manualDetail': 'この記憶は自分で書いたか、編集したものです。',
  'settings.aiMemory.source.evidenceDetail': 'アシスタントは次の言葉をもとにこの記憶を記録しました。',
  'settings.aiMemory.source.changedDetail':
    'アシスタントは次の言葉をもとにこの記憶を記録しました。元の言葉はその後変更されています。',
  'settings.aiMemory.source.unavailableDetail':
    'この記憶のもとになった言葉は削除されたか、読み取れなくなっています。',
  'settings.aiMemory.source.userMessage': '作者の発言',
  'settings.aiMemory.source.askAnswer': '作者の回答',
  'settings.aiMemory.source.projectAsset': '作品の資料より',
  'settings.aiSession.showContextUsage': '会話の使用量を表示',
  'settings.aiSession.showContextUsageDescription':
    '入力欄の横に小さなリングを表示し、押すと数値が見られます。',
  'settings.aiSession.title': '保存する会話の数',
  'settings.aiSession.description':
    'これを超えると、新しい会話を始めたときに最も長く使っていない会話が削除されます。ピン留めした会話は残ります。',
  'settings.aiSession.rangeHint': '{min}から{max}まで。',
  'settings.aiSession.lowerQuestion': '{limit}件の会話だけを残しますか？',
  'settings.aiSession.lowerConsequence':
    '次に新しい会話を始めると、長く使っていない会話{count}件が完全に削除されます。',
  'settings.aiSession.lowerConfirm': 'これだけ残す',
} satisfies Record<keyof typeof source, string>
