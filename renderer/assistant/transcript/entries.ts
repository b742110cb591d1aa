import type { AiAssistantSession, AssistantMessage } from '../../../shared/assistant/index.ts'
import type { AssistantTurn } from '../../../shared/assistant/turn/index.ts'
import type { AgentRunSnapshot } from '../runs/index.ts'

/** What stands in the transcript, from top to bottom: what the author said, and each run as one block. */
export type TranscriptEntry =
  | { kind: 'user'; key: string; message: AssistantMessage }
  | { kind: 'run'; key: string; turn: AssistantTurn; askedAt?: number }
  | { kind: 'summary'; key: string; summary: string }

/**
 * A run stands below the message that began it, live or ended, and keeps its key. One that goes on where another was
 * interrupted has no message of the author's: it stands where its answer does, or at the end.
 */
export function transcriptEntries(
  { messages, turns, runId: latest }: Pick<AgentRunSnapshot, 'messages' | 'turns' | 'runId'>,
  session?: Pick<AiAssistantSession, 'latestSummary' | 'summaryCoversUntilMessageId'>,
): TranscriptEntry[] {
  const entries: TranscriptEntry[] = []
  const placed = new Set<string>()
  const place = (runId: string, askedAt?: number) => {
    const turn = turns.get(runId)
    if (!turn || placed.has(runId)) return
    placed.add(runId)
    entries.push({ kind: 'run', key: `run:${runId}`, turn, askedAt })
  }
  for (const message of messages) {
    const { id, role, runId, createdAt } = message
    if (role === 'user') entries.push({ kind: 'user', key: id, message })
    else if (runId) place(runId)
    if (id === session?.summaryCoversUntilMessageId && session.latestSummary)
      entries.push({ kind: 'summary', key: `summary:${id}`, summary: session.latestSummary })
    if (role === 'user' && runId) place(runId, createdAt)
  }
  if (latest) place(latest)
  return entries
}
