/*
 * Words the feature tour, the advice on the assistant and the writing pet in Japanese.
 */
import type { guide as source } from '../zh-CN/guide.ts'

/**
 * Keywords are parted by spaces although Japanese prose has none. The 5 in the tour's description
 * is fixed text and must match its steps.
 */
export const guide = {
  'tour.help.aria': 'このページを案内',
  'tour.settings.title': '機能ツアー',
  'tour.settings.desc': '本棚から設定まで、5つのステップです。',
  'tour.settings.action': '開始',
  'tour.settings.keywords': 'ツアー 案内 ヘルプ チュートリアル',
  'tour.aiQuality.title': 'アシスタントにもっとよく書いてもらうには',
  'tour.aiQuality.settings.desc': 'ルール、スキル、資料、プロット、伏線を一言ずつ。',
  'tour.aiQuality.settings.action': '開く',
  'aiQuality.rules': '人称、視点、使わない言葉。アシスタントはどの文でも守ります。',
  'aiQuality.skills': '書き方を一度書いておけば、もう説明はいりません。',
  'aiQuality.assets': '誰かを書く前に、アシスタントはその中核設定を読みます。',
  'aiQuality.outline': 'アシスタントは章を書く前にプロットを読み、物語の行き先を知ります。',
  'aiQuality.foreshadow': '読者が待っていることを、アシスタントは書くときに思い出します。',
  'pets.title': '執筆ペット',
  'pets.keywords': 'ペット 仲間 猫 犬 うさぎ 休憩',
} satisfies Record<keyof typeof source, string>
