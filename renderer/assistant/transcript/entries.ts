import type { AssistantMessage } from '../../../shared/assistant/index.ts'
import type { AssistantTurn } from '../../../shared/assistant/turn/index.ts'
import type { AgentRunSnapshot } from '../runs/index.ts'

/** What stands in the transcript, from top to bottom: what the author said, and each run as one block. */
export type TranscriptEntry =
  | { kind: 'user'; key: string; message: AssistantMessage }
  | { kind: 'run'; key: string; turn: AssistantTurn }

/**
 * A run stands below the message that began it, live or ended, and keeps its key. One that goes on where another was
 * interrupted has no message of the author's: it stands where its answer does, or at the end.
 */
export function transcriptEntries({
  messages,
  turns,
}: Pick<AgentRunSnapshot, 'messages' | 'turns'>): TranscriptEntry[] {
  const entries: TranscriptEntry[] = []
  const placed = new Set<string>()
  const place = (runId: string | undefined) => {
    const turn = runId !== undefined && turns.get(runId)
    if (!turn || placed.has(turn.runId)) return
    placed.add(turn.runId)
    entries.push({ kind: 'run', key: `run:${turn.runId}`, turn })
  }
  for (const message of messages) {
    if (message.role === 'user') entries.push({ kind: 'user', key: message.id, message })
    place(message.runId)
  }
  for (const runId of turns.keys()) place(runId)
  return entries
}
