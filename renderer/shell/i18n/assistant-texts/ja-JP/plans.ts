/*
 * Japanese texts for a writing plan: its title, the headings of its parts, and how far the planned
 * chapters have been written.
 */
import type { plans as source } from '../zh-CN/plans.ts'

/**
 * `chapter` titles a plan for one chapter and `chapters` a range, so 4 and 6 give 第4章から第6章の執筆計画.
 * `progress` with 3 written of 8 reads 執筆済み：3/8. `records` tells the user that story records are
 * updated without confirmation once a chapter is done.
 */
export const plans = {
  'ai.assistant.plan.chapter': '第{number}章の執筆計画',
  'ai.assistant.plan.chapters': '第{from}章から第{to}章の執筆計画',
  'ai.assistant.plan.end': '執筆計画を終える',
  'ai.assistant.plan.direction': '選んだ方向',
  'ai.assistant.plan.terminalGoal': '行き着く先',
  'ai.assistant.plan.escalation': '高まり方',
  'ai.assistant.plan.setupPayoffs': '仕込みと回収',
  'ai.assistant.plan.conflict': '対立',
  'ai.assistant.plan.emotional': '感情',
  'ai.assistant.plan.beats': 'ビート',
  'ai.assistant.plan.forbidden': 'まだ明かさないこと',
  'ai.assistant.plan.risks': '気をつけること',
  'ai.assistant.plan.assets': '登場させるもの',
  'ai.assistant.plan.plotlines': '進めるストーリーライン',
  'ai.assistant.plan.payoff': '{setup} → {payoff}',
  'ai.assistant.plan.deleted': '削除された章',
  'ai.assistant.plan.progress': '執筆済み：{written}/{total}',
  'ai.assistant.plan.handedOver': 'おまかせ執筆に引き渡し済み',
  'ai.assistant.plan.written': '執筆済み',
  'ai.assistant.plan.records': '章を書き終えると、物語の記録は確認なしで更新されます。',
} satisfies Record<keyof typeof source, string>
