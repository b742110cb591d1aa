import { z } from 'zod'
import { type FieldPath, formatIssuePath, type JsonSchema, normalizeToolInput } from './normalize.ts'

export interface ToolInputIssue {
  /** `items.0.summary`; empty for the input as a whole. */
  field: string
  /** Where in a text the fault begins, both counted from 1. */
  line?: number
  column?: number
  code: string
  message: string
}

export type CheckedToolInput<T> =
  | {
      ok: true
      input: T
      /** What was repaired, for the model. */
      notices: string[]
    }
  | { ok: false; issues: ToolInputIssue[] }

const MAX_ISSUES = 20
const MAX_MESSAGE = 500

/** The form in which a model gets the schema of a tool's input. */
export function toolInputSchema(schema: z.ZodType): Record<string, unknown> {
  const { $schema: _, ...described } = z.toJSONSchema(schema, { io: 'input', target: 'draft-7' })
  return described
}

/**
 * Repairs and judges what a model sent. `prepare` mends what only this tool knows about; it may refuse by throwing a
 * `ZodError`.
 */
export function checkToolInput<T>(
  raw: unknown,
  schema: z.ZodType<T>,
  described: JsonSchema,
  prepare: (input: unknown) => unknown = (input) => input,
): CheckedToolInput<T> {
  try {
    const { value, issues, ignoredFields, renamedFields } = normalizeToolInput(prepare(raw), described)
    if (issues.length)
      return { ok: false, issues: issues.map(({ path, message }) => issueAt(path, 'custom', message)) }
    // Once more, since a field may have got its right name only now.
    return {
      ok: true,
      input: schema.parse(prepare(value)),
      notices: [
        ...ignoredFields.map((field) => `Ignored field: ${field}`),
        ...renamedFields.map((field) => `Normalized field: ${field}`),
      ],
    }
  } catch (error) {
    if (error instanceof z.ZodError) return { ok: false, issues: toolInputIssues(error) }
    throw error
  }
}

export const toolInputIssues = (error: z.ZodError): ToolInputIssue[] =>
  error.issues
    .slice(0, MAX_ISSUES)
    .map((issue) => issueAt(issue.path as FieldPath, issue.code ?? 'custom', messageOf(issue)))

const issueAt = (path: FieldPath, code: string, message: string): ToolInputIssue => ({
  field: path.join('.'),
  code,
  message: (path.length ? `${formatIssuePath(path)}: ${message}` : message).slice(0, MAX_MESSAGE),
})

/** A union of literals refuses with "Invalid input"; the model needs to hear what would do. */
function messageOf(issue: z.core.$ZodIssue): string {
  if (issue.code !== 'invalid_union') return issue.message
  const literals = issue.errors.map(([only, ...others]) =>
    only?.code === 'invalid_value' && others.length === 0 ? only.values : undefined,
  )
  return literals.length && literals.every((values) => values !== undefined)
    ? `Expected one of: ${literals
        .flat()
        .map((value) => JSON.stringify(value))
        .join(', ')}.`
    : issue.message
}
