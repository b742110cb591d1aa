/*
 * Renders a sent message part by part: tags as ReferenceChip, texts as plain text in which the
 * leading command is picked out. The command's name comes from the caller and is looked for in the
 * first part alone.
 */
import type { ComposerPart } from './parts.ts'
import { leadingCommandRange } from './queries.ts'
import { ReferenceChip } from './reference-chip.tsx'

interface MessagePartsProps {
  parts: readonly ComposerPart[]
  /** The command that the message was understood as. */
  command?: string
}

/** What an author has sent, as it looked in the field. */
export function MessageParts({ parts, command }: MessagePartsProps) {
  // The index is the key because parts have no id and one reference may occur twice.
  return parts.map((part, index) =>
    part.kind === 'tag' ? (
      <ReferenceChip key={index} reference={part.ref} />
    ) : (
      <MessageText
        key={index}
        text={part.text}
        isChip={part.isChip}
        command={index === 0 ? command : undefined}
      />
    ),
  )
}

interface MessageTextProps {
  text: string
  isChip?: true
  command: string | undefined
}

function MessageText({ text, isChip, command }: MessageTextProps) {
  // No refuseBeside is handed on, so the command is found whatever follows it. "  /plan now" gives
  // 2 to 7: two spaces, the token "/plan", then " now".
  const range = command && leadingCommandRange(text, [{ name: command }])
  if (!range) return isChip ? <span className="text-(--color-text-accent)">{text}</span> : text
  return (
    <>
      {text.slice(0, range.start)}
      <span
        role="button"
        tabIndex={0}
        data-command-token={command}
        className="rounded-(--radius-inner) text-(--color-text-accent) focus-visible:outline-2 focus-visible:outline-(--color-accent)"
      >
        {text.slice(range.start, range.end)}
      </span>
      {text.slice(range.end)}
    </>
  )
}
