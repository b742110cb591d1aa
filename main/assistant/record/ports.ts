import type { AssistantRunEvent } from '../../../shared/assistant/index.ts'
import { type Connection, definePorts } from '../../runtime/index.ts'

/** What a run says, hears and does, by kinds. */
export interface RunContents {
  /** The model's words. */
  said: string
  thought: string
  /** An answer in items of its model's own. */
  items: readonly object[]
  /** Of a call, as JSON. */
  args: string
  result: unknown
  /** Why a call or the run failed. */
  failure: string
  /** What a call turned out to mean, and what its author decides on. It is kept as it is, or the call is refused. */
  proposal: unknown
  /** The author's words. */
  message: string
  /** What one run writes to another, such as a helper's task. It is kept as it is, or refused. */
  mail: string
  /** The author's answers to questions, as JSON. */
  reply: string
  title: string
  summary: string
}

interface RunPlace<Kind extends keyof RunContents> {
  runId: string
  kind: Kind
  /** The part of the record that holds it; a call is one part. */
  id?: string
  toolName?: string
  /** Provisional is what pages see while more is to come: of thoughts and arguments the latest piece. */
  phase?: 'provisional' | 'final'
}

/** The real values of a part, as far as something else stands for them in the record. Whatever changes is a new object. */
export interface RealValues {
  args?: string
  result?: unknown
  /** Of a message, or a thought; of a call, why its author has refused it. */
  text?: string
}

/** What the record asks of subjects that come after it. */
interface RecordPorts {
  /** Tells the pages; called after the write that stored the event, in the order of the sequences. */
  publishRunEvent(event: AssistantRunEvent): void
  /**
   * What of a run may be stored: the value, something that stands for it, or null for nothing. A run that reads a borrowed
   * book keeps none of its sentences. Equal values in one place get equal answers: a repetition is known by what is stored.
   */
  whatMayBeStored<Kind extends keyof RunContents>(
    connection: Connection,
    place: RunPlace<Kind>,
    value: RunContents[Kind],
  ): RunContents[Kind] | null
  /** Whether a run reads a borrowed book. */
  readsBook(connection: Connection, runId: string): boolean
  /** By the ids of its parts, what of a conversation lies in memory alone. The model reads it like everything else. */
  realValues(sessionId: string): ReadonlyMap<string, RealValues> | undefined
}

export const { ports: recordPorts, connect: connectRecordPorts } = definePorts<RecordPorts>({
  publishRunEvent: () => {},
  whatMayBeStored: (_connection, _place, value) => value,
  readsBook: () => false,
  realValues: () => undefined,
})
