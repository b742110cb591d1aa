import type { AssistantRunEvent } from '../../../shared/assistant/index.ts'
import { type Connection, definePorts } from '../../runtime/index.ts'

/** What the record asks of subjects that come after it. */
interface RecordPorts {
  /** Tells the pages; called after the write that stored the event, in the order of the sequences. */
  publishRunEvent(event: AssistantRunEvent): void
  /** What of a text may be stored; null for nothing. A run that reads a borrowed book keeps none of its sentences. */
  researchPersistentText(
    connection: Connection,
    runId: string,
    text: string,
    phase: 'provisional' | 'final',
  ): string | null
  /** Batches that a server still writes; their conversations are kept. */
  listNonTerminalHostedBatchIds(connection: Connection): ReadonlySet<string>
}

export const { ports: recordPorts, connect: connectRecordPorts } = definePorts<RecordPorts>({
  publishRunEvent: () => {},
  researchPersistentText: (_connection, _runId, text) => text,
  listNonTerminalHostedBatchIds: () => new Set(),
})
