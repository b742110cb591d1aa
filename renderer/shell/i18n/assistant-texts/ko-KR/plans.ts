/*
 * Supplies the Korean headings and labels of a writing plan, from its title and chosen direction
 * through its story elements to writing progress.
 */
import type { plans as source } from '../zh-CN/plans.ts'

/**
 * chapter serves a single chapter and chapters a range: {from} 3 and {to} 5 give "3화부터 5화까지의 집필
 * 계획". The payoff text consists of two placeholders and an arrow, so it has nothing to translate.
 */
export const plans = {
  'ai.assistant.plan.chapter': '{number}화 집필 계획',
  'ai.assistant.plan.chapters': '{from}화부터 {to}화까지의 집필 계획',
  'ai.assistant.plan.end': '집필 계획 끝내기',
  'ai.assistant.plan.direction': '고른 방향',
  'ai.assistant.plan.terminalGoal': '도착할 곳',
  'ai.assistant.plan.escalation': '고조되는 방식',
  'ai.assistant.plan.setupPayoffs': '깔기와 회수',
  'ai.assistant.plan.conflict': '갈등',
  'ai.assistant.plan.emotional': '감정',
  'ai.assistant.plan.beats': '비트',
  'ai.assistant.plan.forbidden': '아직 밝히지 않을 것',
  'ai.assistant.plan.risks': '주의할 점',
  'ai.assistant.plan.assets': '등장해야 할 것',
  'ai.assistant.plan.plotlines': '진전시킬 플롯 라인',
  'ai.assistant.plan.payoff': '{setup} → {payoff}',
  'ai.assistant.plan.deleted': '삭제된 회차',
  'ai.assistant.plan.progress': '집필됨 {written}/{total}',
  'ai.assistant.plan.handedOver': '자동 연속 집필로 넘김',
  'ai.assistant.plan.written': '집필됨',
  'ai.assistant.plan.records': '회차를 쓰고 나면 이야기 기록은 묻지 않고 업데이트됩니다.',
} satisfies Record<keyof typeof source, string>
