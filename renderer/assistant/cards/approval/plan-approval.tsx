import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { plannedChangeOf, PlanView, titleOfPlan } from '../plans/index.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import { ApprovalFrame } from './approval-frame.tsx'

/** Which chapters the assistant wants to write, and how; or that it wants to go by no plan any longer. */
export function PlanApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const change = plannedChangeOf(card.item)
  const lang = useNovelLanguage()
  const plan = change?.after ?? change?.before
  return (
    <ApprovalFrame
      {...card}
      title={titleOfPlan(t, change?.after ?? null)}
      // Without a plan the assistant asks for none any longer.
      answers={change?.after ? 'plan' : 'change'}
      canApprove={change !== undefined}
      change={
        plan ? (
          <>
            <PlanView plan={plan} before={change?.action === 'patch' ? change.before : null} lang={lang} />
            {change?.after && (
              <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                {t('ai.assistant.plan.records')}
              </p>
            )}
          </>
        ) : (
          !change && <StatusMessage>{t('ai.assistant.proseReview.unavailable')}</StatusMessage>
        )
      }
      controls={children}
    />
  )
}
