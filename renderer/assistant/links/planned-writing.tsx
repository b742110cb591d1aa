/*
 * Shows how far an answer has come with the active plan of its conversation, as a button that
 * opens the plan in the dock. The count is worked out from the items of the answer and the plan
 * together.
 */
import { ListTree } from 'lucide-react'
import type { AssistantTurnItem } from '../../../shared/assistant/turn/index.ts'
import { Button } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { useRunIdentity } from '../cards/decisions/index.ts'
import { type PlanRef, useOpenArtifact } from '../dock/index.ts'
import { planProgress, useActivePlan } from '../plan/index.ts'

/** Below an answer that writes by a plan: how far it is. */
export function PlannedWriting({ items }: { items: readonly AssistantTurnItem[] }) {
  const { sessionId } = useRunIdentity()
  const { projection: plan } = useActivePlan(sessionId)
  // Without a plan, or with one handed to a hosted batch, nothing is counted and no button
  // appears.
  const progress = plan && !plan.handedToHostedBatch && planProgress(items, plan)
  // The live region is rendered even without progress; `empty:hidden` then takes it out of the
  // layout.
  return (
    <div aria-live="polite" className="empty:hidden">
      {progress && (
        <PlanButton plan={{ kind: 'plan', id: sessionId, batchId: plan.batchId }} progress={progress} />
      )}
    </div>
  )
}

function PlanButton({ plan, progress }: { plan: PlanRef; progress: { current: number; total: number } }) {
  const { t } = useTranslation()
  const openArtifact = useOpenArtifact()
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={ListTree}
      label={t('ai.assistant.activity.plannedWriting', progress)}
      tooltip={t('ai.assistant.plan.openCard')}
      onClick={() => openArtifact(plan)}
      className="-ms-2"
    />
  )
}
