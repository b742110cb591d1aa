import { type AssistantMessage, isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import {
  applyRunEvent,
  type AssistantTurn,
  emptyTurn,
  projectAssistantJournal,
} from '../../../shared/assistant/turn/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { countLeftBehind, findRun, listRunEvents } from '../record/index.ts'

/** What a run that has ended has said and done, as pages show it. */
export function readTurn(
  connection: Connection,
  runId: string,
  messages: readonly AssistantMessage[],
): AssistantTurn {
  const turn = withEnd(connection, projectAssistantJournal(runId, listRunEvents(connection, runId)))
  const answers = messages.filter((message) => message.role === 'assistant' && message.runId === runId)
  const told = withWords(turn, answers)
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
    turns.push(withWords({ ...emptyTurn(id), end: { status: 'completed', at: createdAt } }, [message]))
    return { ...message, runId: id }
  })
  return { messages: shown, turns }
}

/** Not every earlier journal holds how its run ended. The run itself does. */
function withEnd(connection: Connection, turn: AssistantTurn): AssistantTurn {
  const run = turn.end ? undefined : findRun(connection, turn.runId)
  if (!run || !isTerminalRunStatus(run.status)) return turn
  const { id: runId, sessionId, status: eventType, startedAt, errorMessage: message, errorCode: code } = run
  return applyRunEvent(turn, {
    runId,
    sessionId,
    sequence: run.lastEventSequence + 1,
    eventType,
    payload: { startedAt, message, code },
    createdAt: run.finishedAt ?? run.updatedAt,
  })
}

/** Not every earlier journal holds what was said, and some answers were kept as several messages. */
function withWords(turn: AssistantTurn, answers: readonly AssistantMessage[]): AssistantTurn {
  const parts = answers.flatMap((answer) => answer.parts)
  const text = parts.flatMap((part) => (part.type === 'text' ? part.content : [])).join('\n\n')
  if (!text || turn.items.some(({ kind }) => kind === 'text')) return turn
  const { runId, items, end } = turn
  const at = end?.at ?? Math.max(...answers.map(({ createdAt }) => createdAt))
  const sequence = (items.at(-1)?.sequence ?? 0) + 1
  const said = { id: `text-${runId}-`, kind: 'text', sequence, startedAt: at, endedAt: at } as const
  return { ...turn, items: [...items, { ...said, text, phase: 'final' }] }
}
