import type { PlanChange, WritingPlan } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import type { Translate } from '../../../shell/index.ts'

/** What the author was asked to decide on; undefined where nobody was asked. */
export function plannedChangeOf({ interaction }: ToolItem): PlanChange | undefined {
  if (interaction?.kind !== 'approval') return undefined
  const { target } = parsedRecord(interaction.inputPreview) as { target?: { plan?: PlanChange } }
  return target?.plan
}

/** Names the chapters that a plan is for; without one it is the end of the plan. */
export function titleOfPlan(t: Translate, plan: WritingPlan | null): string {
  const numbers = plan?.chapters.flatMap(({ orderIndex }) => orderIndex ?? []) ?? []
  const [from, to] = [Math.min(...numbers), Math.max(...numbers)]
  if (!plan) return t('ai.assistant.plan.end')
  if (!numbers.length) return t('ai.assistant.tool.label.writePlan')
  return from === to
    ? t('ai.assistant.plan.chapter', { number: from })
    : t('ai.assistant.plan.chapters', { from, to })
}
