import type { ReactNode } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { type ApprovedChange, ErrorBoundary, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { HelperApproval } from '../helpers.tsx'
import { toolCard, toolLabelKey } from '../registry.ts'
import { WorldApproval } from '../world/index.ts'
import type { ApprovalDecision } from './approval-controls.tsx'
import { ApprovalFrame } from './approval-frame.tsx'
import { DocumentApproval } from './document-approval.tsx'
import { InputApproval } from './input-approval.tsx'
import { PlanApproval } from './plan-approval.tsx'
import type { ApprovalInteraction } from './target.ts'

/** `ready`: the author can see what would change. `outdated`: there is nothing left to approve. */
export type Readiness = 'pending' | 'ready' | 'outdated'

export interface ApprovalCardProps {
  item: ToolItem
  interaction: ApprovalInteraction
  /** A card behind another one draws nothing. */
  isShown: boolean
  isSending: boolean
  hasFailed: boolean
  /** With what becomes of a chapter, which its author sees there after a yes. */
  onReadiness: (interactionId: string, readiness: Readiness, prose?: ApprovedChange) => void
  onDecide: (decision: ApprovalDecision) => void
  /** At the end of the buttons. */
  children?: ReactNode
}

/** What the assistant proposes, and the author's word on it. What can't be drawn can be refused, or its run waits for ever. */
export const ApprovalCard = (props: ApprovalCardProps) => (
  <ErrorBoundary resetKey={props.item} fallback={<UnreadableApproval {...props} />}>
    <Approval {...props} />
  </ErrorBoundary>
)

function UnreadableApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  return (
    <ApprovalFrame
      {...card}
      title={t(toolLabelKey(card.item.toolName))}
      canApprove={false}
      change={<StatusMessage>{t('ai.assistant.proseReview.unavailable')}</StatusMessage>}
      controls={children}
    />
  )
}

function Approval(props: ApprovalCardProps) {
  const card = toolCard(props.item.toolName)
  if (card === 'documentWrite' || card === 'storyRecord') return <DocumentApproval {...props} />
  if (card === 'plan') return <PlanApproval {...props} />
  if (card === 'helper') return <HelperApproval {...props} />
  if (card === 'world') return <WorldApproval {...props} />
  return <InputApproval {...props} />
}
