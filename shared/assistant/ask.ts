import { listOf, parsedJson } from '../json.ts'
import { asObject } from './tool-input/repair.ts'

/** Questions that the assistant asks its author, as the run stores them and the pages show them. */
interface AskOption {
  label: string
  /** What follows from the choice. */
  description?: string
}

export interface AskQuestion {
  question: string
  options: AskOption[]
  /** Whether several options can hold together. */
  variant: 'single' | 'multiple'
}

export interface AskAnswer {
  question: string
  answers: string[]
}

export const MAX_ASK_QUESTIONS = 4
/** Every option, and the author's own words. */
export const MAX_ASK_ANSWERS = 5

export function normalizeAskQuestions(input: unknown): AskQuestion[] {
  const { questions } = asObject(input) ?? {}
  return listOf(questions).flatMap((given) => normalizeQuestion(given) ?? [])
}

function normalizeQuestion(given: unknown): AskQuestion | null {
  const { question, options, variant } = asObject(given) ?? {}
  const text = trimmed(question)
  return text
    ? {
        question: text,
        options: normalizeOptions(options),
        variant: variant === 'multiple' ? 'multiple' : 'single',
      }
    : null
}

export function normalizeOptions(value: unknown): AskOption[] {
  return listOf(value).flatMap((given) => {
    const fields = asObject(given)
    const [label, description] = [trimmed(fields?.label), trimmed(fields?.description)]
    return label ? [{ label, ...(description && { description }) }] : []
  })
}

/** Answers come as a list or as its text; one without a question belongs to the question at its place. */
export function normalizeAskAnswers(value: unknown, questions: readonly AskQuestion[]): AskAnswer[] {
  return listOf(typeof value === 'string' ? parsedJson(value) : value).flatMap((given, index) => {
    const fields = asObject(given)
    const answers = listOf(fields?.answers).filter((answer): answer is string => trimmed(answer) !== '')
    const named = fields?.question
    const question = typeof named === 'string' && named ? named : (questions[index]?.question ?? '')
    return answers.length ? [{ question, answers }] : []
  })
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
