import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import type { ComposerPart } from './parts.ts'

/** The parts as they were stored; undefined for anything else, also when a single one of them is unknown. */
export function readSegments(value: unknown): ComposerPart[] | undefined {
  if (!Array.isArray(value) || value.length === 0) return undefined
  const parts = value.flatMap((segment) => readSegment(segment) ?? [])
  return parts.length === value.length ? parts : undefined
}

function readSegment(value: unknown): ComposerPart | undefined {
  if (!isRecord(value)) return undefined
  const { kind, text, ref } = value
  if (kind === 'text' && typeof text === 'string') return { kind, text }
  if (kind === 'tag' && isRecord(ref) && typeof ref.type === 'string' && typeof ref.label === 'string')
    return { kind, ref: ref as AiAgentTaskReference }
  return undefined
}
