import type { AssistantMessage } from '../../../shared/assistant/index.ts'
import {
  type AssistantTurn,
  emptyTurn,
  projectAssistantJournal,
} from '../../../shared/assistant/turn/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { countLeftBehind, listRunEvents } from '../record/index.ts'

/** What a run that has ended has said and done, as pages show it. */
export function readTurn(
  connection: Connection,
  runId: string,
  messages: readonly AssistantMessage[],
): AssistantTurn {
  const turn = projectAssistantJournal(runId, listRunEvents(connection, runId))
  const answer = messages.find((message) => message.role === 'assistant' && message.runId === runId)
  const told = answer ? withWords(turn, answer) : turn
  const wasCutShort = told.end !== null && told.end.status !== 'completed'
  return wasCutShort ? { ...told, leftBehind: countLeftBehind(connection, runId) } : told
}

/** The first versions kept an answer as a message alone. It is shown as if a run of its own had said it. */
export function giveTurns(messages: readonly AssistantMessage[]): {
  messages: AssistantMessage[]
  turns: AssistantTurn[]
} {
  const turns: AssistantTurn[] = []
  const shown = messages.map((message) => {
    const { id, role, runId, createdAt } = message
    if (runId || role !== 'assistant') return message
    turns.push(withWords({ ...emptyTurn(id), end: { status: 'completed', at: createdAt } }, message))
    return { ...message, runId: id }
  })
  return { messages: shown, turns }
}

/** Not every earlier journal holds what was said. */
function withWords(turn: AssistantTurn, { parts, createdAt }: AssistantMessage): AssistantTurn {
  const text = parts.flatMap((part) => (part.type === 'text' ? part.content : [])).join('\n\n')
  if (!text || turn.items.some(({ kind }) => kind === 'text')) return turn
  const { runId, items, end } = turn
  const at = end?.at ?? createdAt
  const sequence = (items.at(-1)?.sequence ?? 0) + 1
  const said = { id: `text-${runId}-`, kind: 'text', sequence, startedAt: at, endedAt: at } as const
  return { ...turn, items: [...items, { ...said, text, phase: 'final' }] }
}
