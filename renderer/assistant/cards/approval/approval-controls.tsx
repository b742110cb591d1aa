import { ShieldCheck } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useState,
} from 'react'
import { Button } from '../../../kit/index.ts'
import { type MessageKey, Textarea, useTranslation } from '../../../shell/index.ts'
import { takeWordsForNo, useRunIdentity } from '../decisions/index.ts'
import type { ApprovalInteraction } from './target.ts'
import { keepReason, readReason } from './unsent-reason.ts'

export interface ApprovalDecision {
  approved: boolean
  reason?: string
  alwaysAllow?: true
}

/** What a yes and a no mean for what is proposed; anything else is approved or rejected. */
export type Answers = 'prose' | 'first' | 'change' | 'plan'

const ANSWERS: Record<Answers, Record<'yes' | 'no', MessageKey>> = {
  prose: { yes: 'ai.assistant.approval.useVersion', no: 'ai.assistant.approval.keepMine' },
  first: { yes: 'ai.assistant.approval.useVersion', no: 'ai.assistant.approval.leaveEmpty' },
  change: { yes: 'ai.assistant.approval.change', no: 'ai.assistant.approval.leave' },
  plan: { yes: 'ai.assistant.approval.writeSo', no: 'ai.assistant.approval.notYet' },
}
const APPROVAL = { yes: 'ai.assistant.approval.approve', no: 'ai.assistant.approval.reject' } as const

interface ApprovalControlsProps {
  interaction: ApprovalInteraction
  answers?: Answers
  /** The author sees what would change. */
  canApprove: boolean
  canAlwaysAllow: boolean
  isSending: boolean
  onDecide: (decision: ApprovalDecision) => void
  /** In place of the first button, where there is nothing left to approve. */
  instead?: ReactNode
  /** At the end of the row. */
  children?: ReactNode
}

const MAX_REASON_LENGTH = 4000
/**
 * For buttons that approve. The next card takes the place of the one that was decided, so the second click of a double
 * click, or a key that is held down, would approve what the author has not seen.
 */
export const approving = (approve: () => void) => ({
  onClick: ({ detail }: MouseEvent) => {
    if (detail <= 1) approve()
  },
  onKeyDown: (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter') event.preventDefault()
  },
})

const takeFocus = (control: HTMLElement | null) => control?.focus()

/** Approve, or reject and say why. To say no needs no look at the change. */
export function ApprovalControls({
  interaction,
  answers,
  canApprove,
  canAlwaysAllow,
  isSending,
  onDecide,
  instead,
  children,
}: ApprovalControlsProps) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const { sessionId } = run
  const { interactionId } = interaction
  const [kept] = useState(() => readReason(run, interactionId))
  const [reason, setReason] = useState(kept.words)
  const [isRejecting, setRejecting] = useState(kept.isOwn)
  /** The author has gone back or forth here; a card that only appears leaves the focus where it is. */
  const [hasMoved, setMoved] = useState(false)
  const move = (toReason: boolean) => {
    setRejecting(toReason)
    setMoved(true)
  }
  const change = (typed: string, isMessage?: boolean) => {
    setReason(typed)
    keepReason(run, interactionId, typed, isMessage)
  }
  const takeWords = useEffectEvent((words: string) => {
    change([reason, words].filter(Boolean).join('\n'), true)
    move(true)
  })
  useEffect(() => takeWordsForNo(sessionId, (words) => takeWords(words)), [sessionId])
  const button = { size: 'sm', isDisabled: isSending } as const
  const { yes, no } = answers ? ANSWERS[answers] : APPROVAL
  // What was written in the message field can be longer, and its length stands beside it.
  const isSendable = reason.trim() !== '' && reason.length <= MAX_REASON_LENGTH
  if (isRejecting)
    return (
      <div data-decision className="flex flex-col gap-3">
        <Textarea
          label={t('ai.assistant.approval.redirect')}
          isLabelHidden
          placeholder={t('ai.assistant.approval.redirect')}
          rows={2}
          maxLength={MAX_REASON_LENGTH}
          value={reason}
          isDisabled={isSending}
          hasAutoFocus={hasMoved}
          onChange={(typed) => change(typed)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || !isSendable) return
            event.preventDefault()
            onDecide({ approved: false, reason })
          }}
        />
        <div className="flex flex-wrap items-center gap-2">
          <Button
            {...button}
            variant="primary"
            label={t('ai.assistant.approval.rejectWithReason')}
            isDisabled={isSending || !isSendable}
            onClick={() => onDecide({ approved: false, reason })}
          />
          <Button {...button} variant="ghost" label={t(no)} onClick={() => onDecide({ approved: false })} />
          <span className="grow" />
          <Button
            {...button}
            variant="ghost"
            label={t('ai.assistant.approval.back')}
            onClick={() => move(false)}
          />
        </div>
      </div>
    )
  return (
    <div data-decision className="flex flex-wrap items-center gap-2">
      {instead || (
        <Button
          {...button}
          variant="primary"
          label={t(yes)}
          isDisabled={isSending || !canApprove}
          {...approving(() => onDecide({ approved: true }))}
        />
      )}
      <Button
        {...button}
        variant="ghost"
        label={t(no)}
        ref={hasMoved ? takeFocus : undefined}
        onClick={() => move(true)}
      />
      {canAlwaysAllow && (
        <Button
          {...button}
          variant="ghost"
          icon={ShieldCheck}
          label={t('ai.assistant.approval.alwaysAllow')}
          isDisabled={isSending || !canApprove}
          {...approving(() => onDecide({ approved: true, alwaysAllow: true }))}
        />
      )}
      {isSending && (
        <span role="status" className="text-(--color-text-secondary)">
          {t('ai.assistant.approval.submitting')}
        </span>
      )}
      <span className="grow" />
      {children}
    </div>
  )
}
