/*
 * Fills the approval frame with a title, the content of a change and the caller's controls.
 * Everything shown depends on what changeOf makes of the tool item: if it yields nothing, the
 * tool's name and a notice stand in, and canApprove is false.
 */
import type { ChangedThing } from '../../../../shared/assistant/world-changes.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import type { ApprovalCardProps } from '../approval/approval-card.tsx'
import { ApprovalFrame } from '../approval/approval-frame.tsx'
import { Titled } from '../documents/index.ts'
import { toolLabelKey } from '../registry.ts'
import { ChangeContent } from './change-content.tsx'
import { changeOf, changeTitleKey } from './change-texts.ts'
import { namesOf } from './names-of.ts'

/**
 * Whatever is not listed counts as story, so a new kind does too until it is added. WorldApproval
 * asks this of every thing: one skill in an update leaves answers undefined.
 */
const isOfStory = ({ kind }: ChangedThing): boolean =>
  !['memory', 'skill', 'skill-reference', 'template'].includes(kind)

/** A change of the novel's people, places, plotlines or outline, or of what the assistant remembers. */
export function WorldApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const change = changeOf(card.item)
  return (
    <ApprovalFrame
      {...card}
      title={
        change ? (
          <Titled
            textKey={changeTitleKey(change, 'proposed')}
            document={{ kind: undefined, title: namesOf(t, change) }}
          />
        ) : (
          t(toolLabelKey(card.item.toolName))
        )
      }
      answers={change?.action === 'update' && change.things.every(isOfStory) ? 'change' : undefined}
      canApprove={change !== undefined}
      change={
        change ? (
          <ChangeContent change={change} />
        ) : (
          <StatusMessage>{t('ai.assistant.proseReview.unavailable')}</StatusMessage>
        )
      }
      controls={children}
    />
  )
}
