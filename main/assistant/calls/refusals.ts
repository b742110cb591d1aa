import { z } from 'zod'
import { type ToolInputIssue, toolInputIssues } from '../../../shared/assistant/tool-input/index.ts'

/** What a model gets when a call can't be done: a result like any other, with what it needs to do better. */
export interface Refusal {
  ok: false
  code: string
  message: string
  modelView?: Record<string, unknown>
  issues?: readonly ToolInputIssue[]
}

/** Thrown anywhere below a tool, it becomes the call's result. */
export class DocumentError extends Error {
  override name = 'DocumentError'
  readonly code: string
  /** The current state, so that the model need not ask for it. */
  readonly modelView: Record<string, unknown> | undefined
  readonly issues: readonly ToolInputIssue[] | undefined

  constructor(
    code: string,
    message: string,
    { modelView, issues }: Pick<Refusal, 'modelView' | 'issues'> = {},
  ) {
    super(message)
    this.code = code
    this.modelView = modelView
    this.issues = issues
  }
}

export const refusal = (code: string, message: string): Refusal => ({ ok: false, code, message })

export const invalidInput = (issues: readonly ToolInputIssue[]): Refusal => ({
  ...refusal('VALIDATION_FAILED', 'Correct the specified fields and retry.'),
  issues,
})

const MAX_CAUSES = 8

/** The refusal that an error carries, itself or among its causes; null for a fault. */
export function documentFailure(error: unknown): Refusal | null {
  let cause = error
  for (let depth = 0; depth < MAX_CAUSES && cause instanceof Error; depth++, cause = cause.cause) {
    if (cause instanceof z.ZodError) return invalidInput(toolInputIssues(cause))
    if (!(cause instanceof DocumentError)) continue
    const { code, message, modelView, issues } = cause
    return {
      ...refusal(code, message),
      ...(modelView && { modelView: { ok: false, code, message, ...modelView } }),
      ...(issues?.length && { issues }),
    }
  }
  return null
}

/** What was asked for, or the refusal instead of it. Faults still throw. */
export async function documentFeedback<T>(run: () => T | Promise<T>): Promise<T | Refusal> {
  try {
    return await run()
  } catch (error) {
    const failure = documentFailure(error)
    if (!failure) throw error
    return failure
  }
}
