/*
 * Draws the shared outside of a proposal's card and works out whether it can be approved. The
 * caller says whether the change is shown whole, the review of the item says whether the proposal
 * has lapsed, and both together become one readiness. That goes up through onReadiness and also
 * governs the yes button here. A lapsed proposal gets a notice and, in place of the yes, a button
 * that sends a refusal with a ready-made reason.
 */
import { type ReactNode, useEffect } from 'react'
import { Button, Icon } from '../../../kit/index.ts'
import { type ApprovedChange, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { toolIcon, toolLabelKey } from '../registry.ts'
import { outdated, useReview } from '../reviews/index.ts'
import { ToolCard } from '../tool-card.tsx'
import type { ApprovalCardProps } from './approval-card.tsx'
import { type Answers, ApprovalControls } from './approval-controls.tsx'
import { targetOf } from './target.ts'

interface ApprovalFrameProps extends Omit<ApprovalCardProps, 'children'> {
  title: ReactNode
  answers?: Answers
  /** The author sees what would change. */
  canApprove: boolean
  /** What becomes of a chapter. */
  prose?: ApprovedChange
  change: ReactNode
  controls: ReactNode
}

/** The card of a proposal: what it is about, the change, and the buttons. */
export function ApprovalFrame({
  item,
  interaction,
  isShown,
  isSending,
  hasFailed,
  onReadiness,
  onDecide,
  title,
  answers,
  canApprove: isShownWhole,
  prose,
  change,
  controls,
}: ApprovalFrameProps) {
  const { t } = useTranslation()
  const { interactionId } = interaction
  const { title: name, capability } = targetOf(interaction)
  const { value: review, refresh } = useReview(item)
  const lapsed = outdated(item, review)
  // What the author types beside the card is told in their next pause, so it looks again when they turn to it.
  const lookAgain = () => void refresh()
  // Lapsed wins over shown whole: a change that is fully drawn but no longer applies counts as
  // outdated, and its yes is not offered.
  const readiness = lapsed ? 'outdated' : isShownWhole ? 'ready' : 'pending'
  useEffect(() => {
    onReadiness(interactionId, readiness, prose)
    // Runs before each new report and when the card goes, so no old "ready" outlives what it was
    // said about. The prose has to keep its identity between renders, or each render would
    // withdraw and report again.
    return () => onReadiness(interactionId, 'pending')
  }, [interactionId, readiness, prose, onReadiness])
  // Comes after the hooks on purpose: a card behind another one draws nothing but still reports
  // its readiness, which approving several at once depends on.
  if (!isShown) return null
  return (
    <ToolCard
      isWaiting
      onPointerEnter={lookAgain}
      onFocus={lookAgain}
      label={`${t('ai.assistant.activity.waitingApproval')}: ${name ?? t(toolLabelKey(item.toolName))}`}
    >
      <div className="flex items-start gap-2 font-medium [&_.manuscript]:font-semibold">
        <Icon icon={toolIcon(item.toolName)} color="secondary" className="mt-0.5 shrink-0" />
        <span className="min-w-0 wrap-anywhere">{title}</span>
      </div>
      {change}
      {lapsed && <StatusMessage tone="warning">{t(lapsed.noticeKey)}</StatusMessage>}
      {hasFailed && <StatusMessage tone="error">{t('ai.assistant.approval.failed')}</StatusMessage>}
      <ApprovalControls
        interaction={interaction}
        answers={answers}
        canApprove={readiness === 'ready'}
        canAlwaysAllow={capability !== undefined}
        isSending={isSending}
        onDecide={onDecide}
        instead={
          lapsed && (
            <Button
              variant="primary"
              size="sm"
              label={t(lapsed.answerKey)}
              isDisabled={isSending}
              onClick={() => onDecide({ approved: false, reason: t(lapsed.reasonKey) })}
            />
          )
        }
      >
        {controls}
      </ApprovalControls>
    </ToolCard>
  )
}
