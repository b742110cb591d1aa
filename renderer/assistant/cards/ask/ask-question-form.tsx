/*
 * Shows one question as radio buttons or checkboxes with a text field below. It keeps no state:
 * each edit goes out through `onChange` as a whole new draft and comes back as `draft`. In a
 * single question a choice outweighs written words, which stay in the draft unseen and reappear
 * once the choice is left.
 */
import type { ReactNode } from 'react'
import type { AskQuestion } from '../../../../shared/assistant/ask.ts'
import { Button, CheckboxList, CheckboxListItem, RadioList, RadioListItem } from '../../../kit/index.ts'
import { InlineMarkdown, Textarea, useTranslation } from '../../../shell/index.ts'
import { answersOf, type QuestionDraft } from './questions.ts'

interface AskQuestionFormProps {
  question: AskQuestion
  draft: QuestionDraft
  isSending: boolean
  onChange: (draft: QuestionDraft) => void
  onSubmit: () => void
  navigation?: ReactNode
}

/** One question: a choice, the author's own words, or both where several answers can hold. */
export function AskQuestionForm({
  question,
  draft,
  isSending,
  onChange,
  onSubmit,
  navigation,
}: AskQuestionFormProps) {
  const { t } = useTranslation()
  const { options, variant } = question
  // In a single question, typing words gives up the choice, spaces alone don't. What is typed
  // while earlier words are hidden is appended to them: hidden "Not her" and typed "!" make "Not
  // her!".
  const isSingle = variant === 'single'
  /** A click on an option must not cost what was written before it. */
  const isBehindChoice = isSingle && draft.chosen.length > 0 && draft.own !== ''
  // Judged by what would be sent: with nothing chosen, a draft of mere spaces gives no answer and
  // keeps the button disabled.
  const canSubmit = answersOf(question, draft).length > 0 && !isSending
  const group = {
    label: (
      <span className="font-medium wrap-anywhere">
        <InlineMarkdown content={question.question} />
      </span>
    ),
    isDisabled: isSending,
  }
  // The label is value and React key at once, so the options of a question need different labels.
  const choices = options.map(({ label, description }) => ({
    value: label,
    label: <InlineMarkdown content={label} />,
    description: description && <InlineMarkdown content={description} />,
  }))
  return (
    <form
      data-decision
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page. `canSubmit` is
        // asked again because it must hold however the submit event came about.
        event.preventDefault()
        if (canSubmit) onSubmit()
      }}
    >
      {isSingle ? (
        <RadioList
          {...group}
          value={draft.chosen[0] ?? ''}
          onChange={(label) => onChange({ ...draft, chosen: [label] })}
        >
          {choices.map((choice) => (
            <RadioListItem key={choice.value} {...choice} />
          ))}
        </RadioList>
      ) : (
        <CheckboxList {...group} value={draft.chosen} onChange={(chosen) => onChange({ ...draft, chosen })}>
          {choices.map((choice) => (
            // The boxes stand below the question, and their rows reach out a little.
            <CheckboxListItem key={choice.value} {...choice} className="-mx-2" />
          ))}
        </CheckboxList>
      )}
      <Textarea
        label={t('ai.assistant.ask.customPlaceholder')}
        isLabelHidden
        placeholder={t('ai.assistant.ask.customPlaceholder')}
        rows={2}
        value={isBehindChoice ? '' : draft.own}
        isDisabled={isSending}
        onClick={() => isBehindChoice && onChange({ ...draft, chosen: [] })}
        onChange={(typed) =>
          onChange(
            isBehindChoice
              ? { ...draft, own: draft.own + typed, chosen: [] }
              : { ...draft, own: typed, ...(isSingle && typed.trim() && { chosen: [] }) },
          )
        }
      />
      <div className="flex items-center gap-2">
        <Button
          type="submit"
          variant="primary"
          size="sm"
          label={t('ai.assistant.ask.submit')}
          isDisabled={!canSubmit}
        />
        <span className="grow" />
        {navigation}
      </div>
    </form>
  )
}
