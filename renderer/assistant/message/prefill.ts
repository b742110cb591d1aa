import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import {
  type ComposerPart,
  extractComposerReferences,
  hasWords,
  joinParts,
  referenceIdentityKey,
} from './parts.ts'
import { type InvocableCommand, LEADING_COMMAND, leadWithCommand } from './queries.ts'

/**
 * What another page has prepared, its references first: behind what the author has written, a blank line apart; what is pointed
 * at already is not named again. Only a command goes in front: anywhere else it would start nothing.
 */
export function appendPrefillParts(
  parts: readonly ComposerPart[],
  text: string,
  references: readonly AiAgentTaskReference[],
  commands: readonly InvocableCommand[],
): ComposerPart[] {
  const [typed = '', , command] = LEADING_COMMAND.exec(text) ?? []
  const words = command ? text.slice(typed.length).trimStart() : text
  const there = extractComposerReferences(parts)
  const known = new Set(there.map(referenceIdentityKey))
  const others = references.filter((ref) => !known.has(referenceIdentityKey(ref)))
  // One message is about one report: of another one only the words come, under its title.
  const hasReport = there.some(({ type }) => type === 'research_report')
  const second = hasReport ? others.find(({ type }) => type === 'research_report') : undefined
  const added = joinParts(
    others
      .filter((ref) => ref !== second)
      .flatMap((ref): ComposerPart[] => [
        { kind: 'tag', ref },
        { kind: 'text', text: ' ' },
      ]),
    [{ kind: 'text', text: second ? `${second.label}\n${words}` : words }],
  )
  const written = hasWords(parts) ? parts : []
  const isApart = written.length > 0 && hasWords(added)
  const whole = joinParts(written, isApart ? [{ kind: 'text', text: '\n\n' }] : [], added)
  return command ? leadWithCommand(whole, command, commands) : whole
}
