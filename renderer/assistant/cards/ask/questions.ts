import type { AskAnswer, AskQuestion } from '../../../../shared/assistant/ask.ts'
import type { AssistantInteraction, ToolItem } from '../../../../shared/assistant/turn/index.ts'

type AskInteraction = Extract<AssistantInteraction, { kind: 'ask' }>

/** What the author has entered for one question. */
export interface QuestionDraft {
  chosen: readonly string[]
  own: string
  /** The author has gone on to the next question. */
  isGiven: boolean
}

const NO_DRAFT: QuestionDraft = { chosen: [], own: '', isGiven: false }

/** One question of one or several calls that are answered together. */
export interface QuestionSlot {
  key: string
  interaction: AskInteraction
  question: AskQuestion
  draft: QuestionDraft
  /** What is sent, or was. */
  answers: readonly string[]
  isOpen: boolean
}

/** Asked again after an interruption, a question is the same one. With other options the same words mean something else. */
export const draftKeyOf = ({ question, options }: AskQuestion): string =>
  [question, ...options.map(({ label }) => label)].join('\n')

export function flattenQuestions(
  items: readonly ToolItem[],
  draftOf: (question: AskQuestion) => QuestionDraft | undefined,
): QuestionSlot[] {
  return items.flatMap(({ interaction }) => {
    if (interaction?.kind !== 'ask') return []
    const isOpen = interaction.status === 'pending'
    return interaction.questions.map((question, index) => {
      const draft = (isOpen && draftOf(question)) || NO_DRAFT
      const answers = isOpen ? answersOf(question, draft) : recordedAnswers(interaction, question.question)
      return { key: `${interaction.interactionId}:${index}`, interaction, question, draft, answers, isOpen }
    })
  })
}

export const recordedAnswers = ({ answers = [] }: AskInteraction, question: string): readonly string[] =>
  answers.find((answer) => answer.question === question)?.answers ?? []

/** Where only one answer can hold, the author's own words wait behind a choice until it is left. */
export function answersOf({ variant }: AskQuestion, { chosen, own }: QuestionDraft): string[] {
  const written = own.trim()
  return !written || (variant === 'single' && chosen.length > 0) ? [...chosen] : [...chosen, written]
}

/** The answers of one call, in the order of its questions. */
export const answersOfCall = (slots: readonly QuestionSlot[], interactionId: string): AskAnswer[] =>
  slots
    .filter(({ interaction }) => interaction.interactionId === interactionId)
    .map(({ question, answers }) => ({ question: question.question, answers: [...answers] }))
