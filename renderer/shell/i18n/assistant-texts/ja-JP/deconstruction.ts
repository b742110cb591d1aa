/*
 * Provides the Japanese wording for taking a novel apart: tips shown beforehand, and names for the
 * steps that turn the analysis into a report and a reusable template.
 */
import type { deconstruction as source } from '../zh-CN/deconstruction.ts'

/**
 * Keys with `tips` are advice to the user; the others name actions. Report and template each have
 * a drafting step and a separate finishing step, so `saveDraft` and `publish` must stay distinct
 * in wording, as must `templateEdit` and `templatePublish`.
 */
export const deconstruction = {
  'deconstruction.tips.title': '作品分析の前に',
  'deconstruction.tips.materialsLabel': '用意するもの',
  'deconstruction.tips.localRecommendation': '作品全体のファイルが最適です。',
  'deconstruction.tips.materials': '一部だけなら、レポートもその範囲になります。',
  'deconstruction.tips.focusLabel': '知りたいこと',
  'deconstruction.tips.focus': '冒頭の引き込み方や人物の立て方など、学びたいことを書いてください。',
  'deconstruction.tips.webNotice':
    'ウェブ上の作品は全文でないことがあります。どこまで読んだかはレポートに書かれます。',
  'ai.assistant.deconstruction.saveDraft': '研究レポートを下書き',
  'ai.assistant.deconstruction.publish': '研究レポートを仕上げる',
  'ai.assistant.deconstruction.review': '研究レポートを見る',
  'ai.assistant.deconstruction.templateBegin': '創作テンプレートを書き始める',
  'ai.assistant.deconstruction.templateEdit': '創作テンプレートを変更',
  'ai.assistant.deconstruction.templatePublish': '創作テンプレートを保存',
  'ai.assistant.deconstruction.mechanismSave': 'テンプレートに手法を書く',
  'ai.assistant.deconstruction.componentSave': 'テンプレートに加える',
  'ai.assistant.deconstruction.componentRemove': 'テンプレートから外す',
  'ai.assistant.deconstruction.componentRead': 'テンプレートの内容を見る',
} satisfies Record<keyof typeof source, string>
