import { type ToolItem } from '../../../shared/assistant/turn/index.ts'
import { ToolDisclosure } from './tool-disclosure.tsx'

const FAILED_STATUS = new Set<unknown>(['error', 'not_found', 'chapter_not_found', 'chapter_ambiguous'])

/** The card of every tool that has none of its own. It never shows a raw result. */
export function GenericToolRenderer({ item }: { item: ToolItem }) {
  return <ToolDisclosure item={item} hasFailed={hasFailed(item)} />
}

export function hasFailed({ state, resultPreview }: ToolItem): boolean {
  if (state === 'error') return true
  const { ok, error, status } = resultOf(resultPreview)
  return ok === false || Boolean(error) || FAILED_STATUS.has(status)
}

function resultOf(preview: string | null): Record<string, unknown> {
  try {
    const result: unknown = JSON.parse(preview ?? '')
    return typeof result === 'object' && result !== null ? { ...result } : {}
  } catch {
    return {}
  }
}
