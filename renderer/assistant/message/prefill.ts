import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import {
  type ComposerPart,
  extractComposerReferences,
  hasWords,
  joinParts,
  referenceIdentityKey,
} from './parts.ts'
import { type InvocableCommand, leadWithCommand } from './queries.ts'

const COMMAND = /^\s*\/([\w-]+)(?=\s|$)/

/** What another page has prepared: its references first, but behind a command, which has to lead. */
export function buildPrefillParts(text: string, references: readonly AiAgentTaskReference[]): ComposerPart[] {
  const command = references.length > 0 ? (COMMAND.exec(text)?.[0] ?? '') : ''
  return joinParts(
    command ? [{ kind: 'text', text: `${command.trim()} ` }] : [],
    references.flatMap((ref): ComposerPart[] => [
      { kind: 'tag', ref },
      { kind: 'text', text: ' ' },
    ]),
    [{ kind: 'text', text: command ? text.slice(command.length).trimStart() : text }],
  )
}

/**
 * Behind what the author has written, a blank line apart; what is pointed at already is not named again. Only a command goes in
 * front: anywhere else it would start nothing.
 */
export function appendPrefillParts(
  parts: readonly ComposerPart[],
  text: string,
  references: readonly AiAgentTaskReference[],
  commands: readonly InvocableCommand[],
): ComposerPart[] {
  if (!hasWords(parts)) return buildPrefillParts(text, references)
  const [typed = '', command] = COMMAND.exec(text) ?? []
  const words = command ? text.slice(typed.length).trimStart() : text
  const there = extractComposerReferences(parts)
  const known = new Set(there.map(referenceIdentityKey))
  const others = references.filter((ref) => !known.has(referenceIdentityKey(ref)))
  // One message is about one report: of another one only the words come, under its title.
  const hasReport = there.some(({ type }) => type === 'research_report')
  const second = hasReport ? others.find(({ type }) => type === 'research_report') : undefined
  const added = buildPrefillParts(
    second ? `${second.label}\n${words}` : words,
    others.filter((ref) => ref !== second),
  )
  const whole = hasWords(added) ? joinParts(parts, [{ kind: 'text', text: '\n\n' }], added) : [...parts]
  return command ? leadWithCommand(whole, command, commands) : whole
}
