import { type ReactNode, useEffect } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Icon } from '../../../kit/index.ts'
import { ProseDiff, useTranslation } from '../../../shell/index.ts'
import { toolIcon, toolLabelKey } from '../registry.ts'
import { ToolCard } from '../tool-card.tsx'
import { ApprovalControls, type ApprovalDecision } from './approval-controls.tsx'
import { type ApprovalInteraction, targetOf } from './target.ts'

interface ApprovalCardProps {
  item: ToolItem
  interaction: ApprovalInteraction
  /** A card behind another one costs nothing but its place. */
  isShown: boolean
  isSending: boolean
  hasFailed: boolean
  /** The author can see what would change. */
  onReady: (interactionId: string, isReady: boolean) => void
  onDecide: (decision: ApprovalDecision) => void
  children?: ReactNode
}

/** A change that the assistant proposes: what goes, what comes, and the author's word on it. */
export function ApprovalCard({
  item,
  interaction,
  isShown,
  isSending,
  hasFailed,
  onReady,
  onDecide,
  children,
}: ApprovalCardProps) {
  const { t } = useTranslation()
  const { interactionId } = interaction
  const { title, preview, capability } = targetOf(interaction)
  const label = t(toolLabelKey(item.toolName))
  useEffect(() => {
    onReady(interactionId, true)
    return () => onReady(interactionId, false)
  }, [interactionId, onReady])
  return (
    <ToolCard isWaiting label={`${t('ai.assistant.activity.waitingApproval')}: ${title ?? label}`}>
      <div className="flex items-start gap-2 font-medium">
        <Icon icon={toolIcon(item.toolName)} size="sm" className="mt-0.5 shrink-0" />
        <span className="min-w-0 wrap-anywhere">{[label, title].filter(Boolean).join(' · ')}</span>
      </div>
      {isShown && preview && (
        <ProseDiff
          {...preview}
          className="max-h-80 rounded-(--radius-inner) bg-(--color-background-muted) p-3"
        />
      )}
      {hasFailed && (
        <p role="alert" className="text-(--color-text-error)">
          {t('ai.assistant.approval.failed')}
        </p>
      )}
      <ApprovalControls
        interaction={interaction}
        canApprove
        canAlwaysAllow={capability !== undefined}
        isSending={isSending}
        onDecide={onDecide}
      >
        {children}
      </ApprovalControls>
    </ToolCard>
  )
}
