import type { AssistantMessage } from '../../../shared/assistant/index.ts'
import type { AssistantTurn, AssistantTurnItem } from '../../../shared/assistant/turn/index.ts'
import type { SubagentMessage } from '../../../shared/subagents/index.ts'

type Entry =
  /** Sent it back to its task. */
  | { kind: 'instruction'; key: string; at: number; text: string }
  | { kind: 'message'; key: string; at: number; message: SubagentMessage }
  /** A piece of a turn, up to the next word between both. */
  | { kind: 'work'; key: string; at: number; turn: AssistantTurn }

interface Talk {
  messages: readonly AssistantMessage[]
  turns: ReadonlyMap<string, AssistantTurn>
}

/** What a helper was told, has done and has written, in the order in which that happened. The first brief stands above it. */
export function subagentConversationTimeline(
  { messages, turns }: Talk,
  mails: readonly SubagentMessage[],
): Entry[] {
  const told = messages
    .filter(({ role }) => role === 'user')
    .slice(1)
    .map(({ id, createdAt, parts }): Entry => {
      const text = parts.flatMap((part) => (part.type === 'text' ? part.content : [])).join('\n')
      return { kind: 'instruction', key: id, at: createdAt, text }
    })
  const written = mails.map((message): Entry => ({
    kind: 'message',
    key: message.eventId,
    at: message.createdAt,
    message,
  }))
  const breaks = [...told, ...written].map(({ at }) => at).sort((one, other) => one - other)
  const work = [...turns.values()].flatMap((turn) => piecesOf(turn, breaks))
  return [...told, ...written, ...work].sort((one, other) => one.at - other.at)
}

function piecesOf(turn: AssistantTurn, breaks: readonly number[]): Entry[] {
  const pieces: AssistantTurnItem[][] = []
  let last: number | undefined
  for (const item of turn.items) {
    // What it has written stands there as a message.
    if (item.kind === 'tool' && item.toolName === 'message_subagent' && item.state === 'completed') continue
    const place = breaks.filter((at) => at <= item.startedAt).length
    if (place === last) pieces.at(-1)!.push(item)
    else pieces.push([item])
    last = place
  }
  return pieces.map((items, index) => {
    const isLast = index === pieces.length - 1
    const at = items[0]!.startedAt
    // What comes before the last piece is at an end, but done only when all of it is.
    const status = turn.end?.status ?? ('interrupted' as const)
    const end = isLast ? turn.end : { status, at: items.at(-1)!.endedAt ?? at }
    return { kind: 'work', key: items[0]!.id, at, turn: { ...turn, items, end } }
  })
}
