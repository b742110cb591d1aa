/*
 * Labels the parts of a writing plan in English, along with its progress and its end; the zh-CN
 * table fixes the set of keys.
 */
import type { plans as source } from '../zh-CN/plans.ts'

/**
 * A plan for one chapter takes number, a plan for several takes from and to, so the caller must
 * choose the key that fits its values: 3 and 5 give “Writing plan for chapters 3 to 5”. Progress
 * of 2 in 3 reads “2 of 3 written”.
 */
export const plans = {
  'ai.assistant.plan.chapter': 'Writing plan for chapter {number}',
  'ai.assistant.plan.chapters': 'Writing plan for chapters {from} to {to}',
  'ai.assistant.plan.end': 'End the writing plan',
  'ai.assistant.plan.direction': 'Chosen direction',
  'ai.assistant.plan.terminalGoal': 'Where it leads',
  'ai.assistant.plan.escalation': 'How it escalates',
  'ai.assistant.plan.setupPayoffs': 'Planted and paid off',
  'ai.assistant.plan.conflict': 'Conflict',
  'ai.assistant.plan.emotional': 'Feeling',
  'ai.assistant.plan.beats': 'Beats',
  'ai.assistant.plan.forbidden': 'Not told yet',
  'ai.assistant.plan.risks': 'Watch out for',
  'ai.assistant.plan.assets': 'Must appear',
  'ai.assistant.plan.plotlines': 'Plotlines',
  'ai.assistant.plan.payoff': '{setup} → {payoff}',
  'ai.assistant.plan.deleted': 'Deleted chapter',
  'ai.assistant.plan.progress': '{written} of {total} written',
  'ai.assistant.plan.handedOver': 'handed over to hosted writing',
  'ai.assistant.plan.written': 'written',
  'ai.assistant.plan.records': 'Once these chapters are written, their story records follow without asking.',
} satisfies Record<keyof typeof source, string>
