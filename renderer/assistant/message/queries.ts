import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { type ComposerPart, joinParts, referenceIdentityKey } from './parts.ts'

export interface InvocableCommand {
  name: string
  displayName: string
  description: string
  /** It is a whole message by itself. Beside anything else it is text, and called where the author chooses it there. */
  refuseBeside?: () => void
}

export interface QueryToken {
  trigger: '@' | '/'
  query: string
  /** Where the trigger stands. */
  index: number
}

// An "@" after a Latin letter or a digit belongs to an e-mail address. Chinese is written without spaces, so
// there a query begins right behind a word.
const AT = String.raw`(?<![\p{Script=Latin}\p{N}])@`
const AT_QUERY = new RegExp(String.raw`${AT}([^\s@]*)$`, 'u')
// Commands are also looked for by what they are called, in any script. A second slash makes a path.
const SLASH_QUERY = /^\s*\/([^\s/]*)$/
export const LEADING_COMMAND = /^(\s*)\/([\w-]+)(?=\s|$)/

/** The query that ends at the caret. A command can only lead a message. */
export function detectQuery(textBeforeCaret: string, leadsMessage: boolean): QueryToken | undefined {
  const mention = AT_QUERY.exec(textBeforeCaret)
  if (mention) return { trigger: '@', query: mention[1]!, index: mention.index }
  const command = leadsMessage ? SLASH_QUERY.exec(textBeforeCaret) : null
  return command ? { trigger: '/', query: command[1]!, index: textBeforeCaret.indexOf('/') } : undefined
}

/** Where the command stands with which a message begins. */
export function leadingCommandRange(
  text: string,
  commands: readonly Pick<InvocableCommand, 'name' | 'refuseBeside'>[],
): { start: number; end: number } | undefined {
  const match = LEADING_COMMAND.exec(text)
  const command = match && commands.find(({ name }) => name === match[2])
  if (!command || (command.refuseBeside && text.trim() !== match[0].trim())) return undefined
  return { start: match[1]!.length, end: match[0].length }
}

/** The command goes in front, in the place of one that leads already. */
export function leadWithCommand(
  parts: readonly ComposerPart[],
  name: string,
  commands: readonly InvocableCommand[],
): ComposerPart[] {
  const [first, ...others] = parts
  const text = first?.kind === 'text' ? first.text : ''
  const rest = text.slice(leadingCommandRange(text, commands)?.end ?? 0).trimStart()
  const command: ComposerPart = { kind: 'text', text: `/${name} ${rest}` }
  return joinParts([command], first?.kind === 'tag' ? parts : others)
}

/** Turns each "@label" of a pasted text into its chip, unless two things bear that name. */
export function upgradePastedReferences(
  text: string,
  candidates: readonly AiAgentTaskReference[],
): ComposerPart[] {
  const parts: ComposerPart[] = []
  let done = 0
  for (const { index } of text.matchAll(new RegExp(AT, 'gu'))) {
    const ref = index < done ? undefined : resolveLabel(text.slice(index + 1), candidates)
    if (!ref) continue
    if (index > done) parts.push({ kind: 'text', text: text.slice(done, index) })
    parts.push({ kind: 'tag', ref })
    done = index + 1 + ref.label.length
  }
  if (done < text.length) parts.push({ kind: 'text', text: text.slice(done) })
  return parts
}

function resolveLabel(
  rest: string,
  candidates: readonly AiAgentTaskReference[],
): AiAgentTaskReference | undefined {
  const fitting = candidates.filter(
    ({ label }) => label && rest.startsWith(label) && endsWord(rest, label.length),
  )
  const longest = Math.max(...fitting.map(({ label }) => label.length))
  const [first, ...others] = fitting.filter(({ label }) => label.length === longest)
  return first && others.every((other) => referenceIdentityKey(other) === referenceIdentityKey(first))
    ? first
    : undefined
}

/** In scripts with spaces a name ends where a word ends: "@Anna" doesn't mean An. */
function endsWord(text: string, end: number): boolean {
  return !/^[\p{Script=Latin}\p{N}]{2}/u.test(text.slice(end - 1))
}
