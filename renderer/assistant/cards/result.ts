import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../shared/json.ts'
import type { MessageKey } from '../../shell/index.ts'

export const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

export const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined

export const countOf = (value: unknown): number => (typeof value === 'number' ? value : 0)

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

const DRAFTS = new Map<unknown, MessageKey>([
  ['draft', 'ai.assistant.earlier.drafted'],
  ['staged', 'ai.assistant.earlier.drafted'],
  ['discarded', 'ai.assistant.earlier.discarded'],
])

/** Earlier versions wrote drafts before they changed anything: what became of the one that a call was about. */
export function draftKeyOf({ resultPreview }: ToolItem): MessageKey | undefined {
  const { ok, status } = parsedRecord(resultPreview)
  // Chapters and novels have a status, too, and some results are theirs.
  return ok === true ? DRAFTS.get(status) : undefined
}

/** A call that has changed nothing yet: its card asks the author, whenever they come to it. */
export const isProposal = ({ toolName, resultPreview }: ToolItem): boolean => {
  const { status, kind } = parsedRecord(resultPreview)
  return (
    (toolName === 'manage_plotlines' && status === 'pending_author') ||
    (toolName === 'prepare_template_plan' && kind === 'template-plan')
  )
}
