/*
 * Leads the author through the questions of one or several calls and sends a call once all of its
 * questions are given. Drafts are held twice: in state, for drawing, and in the unsent storage,
 * where they outlast the card. The slots are computed from them on each render, and the position
 * follows the first question not yet given unless the author steps back.
 */
import { Check, ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import type { AskQuestion } from '../../../../shared/assistant/ask.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { ErrorState, InlineMarkdown, quillVane, useTranslation } from '../../../shell/index.ts'
import { keepUnsent, readUnsent, useKeptFocus, useRunIdentity, useSending } from '../decisions/index.ts'
import { ToolCard } from '../tool-card.tsx'
import { AskQuestionForm } from './ask-question-form.tsx'
import {
  answersOfCall,
  draftKeyOf,
  flattenQuestions,
  type QuestionDraft,
  type QuestionSlot,
} from './questions.ts'

/** The questions of one or several calls, one at a time. Each call is sent with the answer to its last one. */
export function AskQuestionGroup({ items }: { items: readonly ToolItem[] }) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const { sessionId } = run
  const [drafts, setDrafts] = useState<Readonly<Record<string, QuestionDraft>>>({})
  // What was edited in this card wins over what was stored. The key is made of wording and
  // options, not of the interaction, so a question asked anew finds its draft.
  const draftOf = (question: AskQuestion) => {
    const key = draftKeyOf(question)
    return drafts[key] ?? readUnsent<QuestionDraft>(sessionId, key)
  }
  const slots = flattenQuestions(items, draftOf)
  // A question that is given but not yet sent counts as done. With two of three given this is 2;
  // with none left it is -1, and the frontier falls to the last slot.
  const firstOpen = slots.findIndex(({ isOpen, draft }) => isOpen && !draft.isGiven)
  /** Behind it the author has not been. */
  const frontier = firstOpen < 0 ? slots.length - 1 : firstOpen
  const [chosen, setChosen] = useState<number>()
  // Clamped on each render, since a failed sending takes back `isGiven` and can move the frontier
  // before `chosen`.
  const position = Math.min(chosen ?? frontier, frontier)
  const slot = slots[position]
  const { isSending, hasFailed, send } = useSending()
  const kept = useKeptFocus(slot?.key ?? '')
  // Without questions the frontier is -1 and there is no slot. The hooks stand above this line, as
  // React needs the same ones on each render.
  if (!slot) return null

  const change = ({ question }: QuestionSlot, draft: QuestionDraft) => {
    const key = draftKeyOf(question)
    keepUnsent(sessionId, key, draft)
    setDrafts((known) => ({ ...known, [key]: draft }))
  }

  async function submit(answered: QuestionSlot) {
    const { interactionId } = answered.interaction
    // Marked as given before anything is sent, so that the card moves on at once; clearing
    // `chosen` lets it follow the frontier.
    change(answered, { ...answered.draft, isGiven: true })
    setChosen(undefined)
    const ofCall = slots.filter(({ interaction }) => interaction.interactionId === interactionId)
    // `slots` still belongs to the render before this change, where the answered slot reads as not
    // given. It is therefore left out by identity.
    if (ofCall.some((one) => one !== answered && !one.draft.isGiven)) return
    const answers = answersOfCall(slots, interactionId)
    const hasArrived = await send(interactionId, () =>
      quillVane.respondToAiAssistantAsk({ ...run, interactionId, answers }),
    )
    // Stored drafts go only after `send` reports arrival. Otherwise just this question is
    // reopened, and submitting it again sends the whole call.
    if (hasArrived) for (const { question } of ofCall) keepUnsent(sessionId, draftKeyOf(question), undefined)
    else change(answered, { ...answered.draft, isGiven: false })
  }

  const { interactionId } = slot.interaction
  return (
    <ToolCard {...kept} isWaiting label={t('ai.assistant.activity.waitingAnswer')}>
      {slots.slice(0, position).map(({ key, answers }) => (
        <p
          key={key}
          className="flex items-center gap-1.5 text-(length:--text-supporting-size) text-(--color-text-secondary)"
        >
          <Icon icon={Check} size="sm" className="shrink-0" />
          <InlineMarkdown content={answers.join(t('ai.assistant.ask.separator'))} />
        </p>
      ))}
      {hasFailed(interactionId) && <ErrorState>{t('ai.assistant.ask.resumeFailed')}</ErrorState>}
      {slot.isOpen ? (
        <AskQuestionForm
          key={slot.key}
          question={slot.question}
          draft={slot.draft}
          isSending={isSending(interactionId)}
          onChange={(draft) => change(slot, draft)}
          onSubmit={() => void submit(slot)}
          navigation={navigation()}
        />
      ) : (
        <div className="flex flex-col gap-2">
          <InlineMarkdown content={slot.question.question} />
          <div className="flex items-center justify-between gap-2">
            <InlineMarkdown content={slot.answers.join(t('ai.assistant.ask.separator'))} />
            {navigation()}
          </div>
        </div>
      )}
    </ToolCard>
  )

  // Going forward ends at the frontier, so no question can be skipped.
  function navigation() {
    if (slots.length < 2) return null
    const step = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
    return (
      <div className="flex shrink-0 items-center gap-1 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
        <Button
          {...step}
          icon={ChevronLeft}
          label={t('ai.assistant.ask.previousQuestion')}
          isDisabled={position === 0}
          onClick={() => setChosen(position - 1)}
        />
        {t('ai.assistant.ask.progress', { current: position + 1, total: slots.length })}
        <Button
          {...step}
          icon={ChevronRight}
          label={t('ai.assistant.ask.nextQuestion')}
          isDisabled={position === frontier}
          onClick={() => setChosen(position + 1)}
        />
      </div>
    )
  }
}
