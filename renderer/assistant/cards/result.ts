import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../shared/json.ts'

export const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

export const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined

const FAILED_STATUS = new Set<unknown>([
  'error',
  'not_found',
  'chapter_not_found',
  'chapter_ambiguous',
  'unavailable',
])

export function hasFailed({ state, resultPreview }: ToolItem): boolean {
  if (state === 'error') return true
  const { ok, error, status } = parsedRecord(resultPreview)
  return ok === false || Boolean(error) || FAILED_STATUS.has(status)
}

/** A call that has changed nothing yet: its card asks the author, whenever they come to it. */
export const isProposal = ({ toolName, resultPreview }: ToolItem): boolean => {
  const { status, kind } = parsedRecord(resultPreview)
  return (
    (toolName === 'manage_plotlines' && status === 'pending_author') ||
    (toolName === 'prepare_template_plan' && kind === 'template-plan')
  )
}
