import type { AiAgentTaskReference, RunIdentity } from '../../shared/assistant/index.ts'
import { type Connection, definePorts, type LocalDatabase, type NarrativeLanguage } from '../runtime/index.ts'
import type { AssistantTool } from './calls/index.ts'
import type { AssistantRun } from './record/index.ts'
import type { ToolScope } from './tool-scope.ts'

/** What a turn asks of subjects that come after the assistant. */
interface AssistantPorts {
  /** In the order of `shared/assistant/tools.ts`. */
  createAssistantTools(scope: ToolScope): Promise<readonly AssistantTool[]>
  /**
   * Asked in a write before each request of a run, once its calls have settled. True: it waits for somebody else than its
   * author, and its driver leaves. Whoever lets it go on calls `requestRunContinuation`.
   */
  parkRun(connection: Connection, runId: string): boolean
  /** Whether a run waits like that. */
  isParked(connection: Connection, runId: string): boolean
  /** What the model hears of a book or a report that a message points at; empty for anything else. */
  describeResearch(
    connection: Connection,
    reference: AiAgentTaskReference,
    language: NarrativeLanguage,
  ): string
  /** Whether requests of a run hold words that are not its author's, such as those of a book. Neither logs nor files may. */
  seesBorrowedWords(connection: Connection, runId: string): boolean
  /** Before an author's words are stored: finds out what of them is their own, and not copied from a book that is read. */
  weighOwnWords(
    database: LocalDatabase,
    message: { sessionId: string; references: readonly AiAgentTaskReference[] },
    texts: readonly string[],
  ): Promise<void>
  /**
   * Before a request: takes what others have written to this run into its record (`keepMail`), and answers what else its
   * model is to know of them now.
   */
  hearFromOthers(database: LocalDatabase, run: AssistantRun): Promise<string | null>
  /**
   * In the write in which a run goes on for an interrupted one: lets whoever that one had sent out go on as well. `goOn`
   * answers the run that goes on for one of theirs, or null; the answer names all of these.
   */
  continueOthers(
    connection: Connection,
    runs: { sourceRunId: string; runId: string },
    goOn: (interrupted: RunIdentity) => string | null,
  ): string[]
}

export const { ports: assistantPorts, connect: connectAssistantPorts } = definePorts<AssistantPorts>({
  createAssistantTools: async () => [],
  parkRun: () => false,
  isParked: () => false,
  describeResearch: () => '',
  seesBorrowedWords: () => true,
  weighOwnWords: async () => {},
  hearFromOthers: async () => null,
  continueOthers: () => [],
})
