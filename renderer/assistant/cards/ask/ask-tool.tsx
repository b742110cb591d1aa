/*
 * Shows a question according to the state of its interaction: the form while it is pending,
 * afterwards a disclosure with the answers in its label and the options of each question behind
 * it. Any other state than answered is labelled as interrupted. Answers are compared with the
 * option labels to tell a choice from the author's own words.
 */
import { Check } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Icon } from '../../../kit/index.ts'
import { cn, InlineMarkdown, useTranslation } from '../../../shell/index.ts'
import { answeredWords } from '../author-words.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { AskQuestionGroup } from './ask-question-group.tsx'
import { recordedAnswers } from './questions.ts'

/** A question to the author: open as a form, then as one line with the answer. */
export function AskToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { interaction } = item
  if (interaction?.kind !== 'ask') return null
  // One call is a group of one, so drafts and sending work the same as for several.
  if (interaction.status === 'pending') return <AskQuestionGroup items={[item]} />
  const isAnswered = interaction.status === 'answered'
  // Joins the answers of all questions into one line; without recorded answers it is empty.
  const given =
    interaction.answers
      ?.flatMap(({ answers }) => answers)
      .map((answer) => answeredWords(t, answer))
      .join(t('ai.assistant.ask.separator')) ?? ''
  return (
    <ToolDisclosure
      item={item}
      hasStage={false}
      label={
        isAnswered ? (
          <>
            {t('ai.assistant.ask.answered')} · <InlineMarkdown content={given} />
          </>
        ) : (
          t('ai.assistant.interrupted.ask')
        )
      }
    >
      <ul className="mt-2 flex flex-col gap-3 ps-5">
        {interaction.questions.map(({ question, options }) => {
          // Matched by the wording of the question. Without a record the list is empty and no
          // option is marked.
          const answers = recordedAnswers(interaction, question)
          // Of the answers "Hobb" and "Neither" to a question with the options Wren and Hobb, only
          // "Neither" remains here and is added below the options.
          const own = answers.filter((answer) => options.every(({ label }) => label !== answer))
          return (
            <li key={question} className="flex flex-col gap-1">
              <InlineMarkdown content={question} />
              <ul>
                {options.map(({ label }) => (
                  <Choice key={label} text={label} isChosen={answers.includes(label)} />
                ))}
                {own.map((answer) => (
                  <Choice key={answer} text={answeredWords(t, answer)} isChosen />
                ))}
              </ul>
            </li>
          )
        })}
      </ul>
    </ToolDisclosure>
  )
}

/**
 * The check mark has a label for screen readers; a row without it is indented instead.
 */
function Choice({ text, isChosen }: { text: string; isChosen: boolean }) {
  const { t } = useTranslation()
  return (
    <li className={cn('flex items-start gap-1.5', !isChosen && 'ps-5 text-(--color-text-secondary)')}>
      {isChosen && (
        <span role="img" aria-label={t('ai.assistant.ask.answered')} className="flex pt-1">
          <Icon icon={Check} size="sm" className="shrink-0" />
        </span>
      )}
      <span className="min-w-0 wrap-anywhere">
        <InlineMarkdown content={text} />
      </span>
    </li>
  )
}
