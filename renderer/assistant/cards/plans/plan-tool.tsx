/*
 * Shows a call that set, changed or ended a writing plan. The plan comes from the approval the
 * author was asked for or, when nobody was asked, from the artifact committed by the call; its
 * progress is then looked up for the session. Refusal, failure and success are told apart once,
 * and sign, stage and note follow from that.
 */
import { Check, CircleAlert, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { refusalWords } from '../author-words.ts'
import { useRunIdentity } from '../decisions/index.ts'
import { toolFailureKey } from '../failures.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { hasFailed } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { plannedChangeOf, titleOfPlan } from './plan-title.ts'
import { PlanView } from './plan-view.tsx'
import { usePlanProgress } from './use-plan-progress.ts'

/** A plan that was made, changed or ended, or that the author did not want. */
export function PlanToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { sessionId } = useRunIdentity()
  const { state, interaction, toolInstanceId } = item
  const lang = useNovelLanguage()
  const isFailed = hasFailed(item)
  const change = plannedChangeOf(item)
  // A failed call commits nothing worth reading, so the read below waits for success.
  const isDone = state === 'completed' && !isFailed
  // Where nobody was asked, the plan stands with the call alone.
  const { value: committed } = useRead(
    `committed-plan:${toolInstanceId}`,
    () => quillVane.getCommittedPlanArtifact({ sessionId, toolInstanceId: toolInstanceId! }),
    { isEnabled: isDone && !change && toolInstanceId !== undefined },
  )
  // For a change that ends the plan, `after` is null and the read above is off, so no other plan
  // is fetched in its place.
  const plan = usePlanProgress(sessionId, change?.after ?? committed)
  const written = plan?.chapters.filter(({ status }) => status === 'written').length
  // An approval tells the end by its null `after`; without one only the `clear` action in the
  // arguments does. The label needs this to tell an ended plan from one not loaded yet.
  const isEnd = change ? change.after === null : parsedRecord(item.argsText).action === 'clear'
  const refusal = interaction?.kind === 'approval' && interaction.approved === false && interaction
  // Refusal is tested first, so a plan the author turned down does not get the error sign. No sign
  // means the call is still under way, and the row shows its stage instead.
  const sign = refusal
    ? ({ icon: X, color: 'secondary' } as const)
    : isFailed
      ? ({ icon: CircleAlert, color: 'error' } as const)
      : isDone
        ? ({ icon: Check, color: 'success' } as const)
        : undefined
  return (
    <ToolDisclosure
      item={item}
      hasFailed={false}
      label={plan || isEnd ? titleOfPlan(t, plan ?? null) : undefined}
      sign={sign}
      hasStage={!sign}
      trailing={
        isDone &&
        plan && (
          <span className="shrink-0 tabular-nums">
            {t('ai.assistant.plan.progress', { written: written ?? 0, total: plan.chapters.length })}
          </span>
        )
      }
      note={refusal ? refusalWords(t, item) : isFailed && t(toolFailureKey(item))}
    >
      {plan && (
        <div className="mt-2 ps-5">
          <PlanView plan={plan} before={change?.action === 'patch' ? change.before : null} lang={lang} />
        </div>
      )}
    </ToolDisclosure>
  )
}
