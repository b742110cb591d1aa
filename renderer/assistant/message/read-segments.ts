/*
 * Turns an unknown stored value into composer parts, or into undefined. readSegment judges one
 * entry at a time and also accepts the kinds action, skill and command, which become chip texts;
 * readSegments then lets joinParts merge neighbouring plain texts.
 */
import { type AiAgentTaskReference, readEarlierReference } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { type ComposerPart, joinParts } from './parts.ts'

/** The parts as they were stored; undefined for anything else, also when a single one of them is unknown. */
export function readSegments(value: unknown): ComposerPart[] | undefined {
  if (!Array.isArray(value) || value.length === 0) return undefined
  const parts = value.flatMap((segment) => readSegment(segment) ?? [])
  // flatMap drops what readSegment refused, so a shorter list means that at least one entry
  // failed. The comparison has to come before joinParts, which may shorten the list itself.
  return parts.length === value.length ? joinParts(parts) : undefined
}

function readSegment(value: unknown): ComposerPart | undefined {
  if (!isRecord(value)) return undefined
  const { kind, text, label, command } = value
  const ref = readEarlierReference(value.ref)
  if (kind === 'text' && typeof text === 'string') return { kind, text }
  if (kind === 'tag' && isRecord(ref) && typeof ref.type === 'string' && typeof ref.label === 'string')
    return { kind, ref: ref as AiAgentTaskReference }
  if (typeof label !== 'string') return undefined
  if (kind === 'action') return { kind: 'text', text: label, isChip: true }
  if (kind === 'skill') return { kind: 'text', text: `/${label}`, isChip: true }
  if (kind === 'command' && typeof command === 'string')
    return { kind: 'text', text: `/${command}`, isChip: true }
  return undefined
}
