import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { ChatMessage, ModelScript } from '../../backend/models/script.ts'
import type {
  AiAgentTaskReference,
  AssistantRunEvent,
  AssistantScope,
  RunIdentity,
} from '../../shared/assistant/index.ts'
import { type AssistantInteraction, projectAssistantJournal } from '../../shared/assistant/turn/index.ts'
import type { ApprovalTarget } from '../assistant/calls/index.ts'
import { assistantSubsystem } from '../assistant/index.ts'
import { askAsPage } from '../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../models/index.ts'
import { disposeChapterDocumentServices, novelSubsystem } from '../novel/index.ts'
import { accountRuntime, configureDataProfile, LocalDatabase } from '../runtime/index.ts'
import './index.ts'

const folder = join(tmpdir(), `conversation-${process.pid}`)
configureDataProfile(false, folder)
accountRuntime.select('mei')
sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })

/** Where tests of tools start from: a conversation with a model that says what it is told to, over a real connection. */
export class ScriptedConversation {
  readonly database = new LocalDatabase(':memory:')
  readonly server: ModelServer
  readonly sessionId = 's'
  readonly ask = askAsPage
  /** What the model says next; a function sees what it was asked. */
  answers: (Answer | ((messages: readonly ChatMessage[]) => Answer))[] = []
  /** What the author points at in the messages that follow. */
  references: AiAgentTaskReference[] = []
  /** The message whose place the next one takes. */
  replaceMessageId?: string
  runId = ''
  /** Of the author's screen. */
  language = 'en-US'
  /** Who is asked. */
  model = { providerId: '', modelId: 'm' }

  private constructor(server: ModelServer) {
    this.server = server
  }

  /** `prepare` can make a novel first, and answer that the conversation belongs to it. `server` says whose the model is. */
  static async start(
    prepare: (database: LocalDatabase) => Promise<AssistantScope> = async () => ({ scopeType: 'global' }),
    server: Pick<ModelScript, 'provider' | 'titles'> = {},
  ): Promise<ScriptedConversation> {
    let conversation: ScriptedConversation
    const started = await startModelServer({
      ...server,
      answers(messages) {
        const next = conversation.answers.shift() ?? { status: 500 }
        return typeof next === 'function' ? next(messages) : next
      },
    })
    conversation = new ScriptedConversation(started)
    const { database, sessionId } = conversation
    modelsSubsystem.registerProviderHandlers!(() => database)
    assistantSubsystem.registerAiAssistantHandlers!(() => database)
    novelSubsystem.installChapterTombstoneClosure!(database)
    const provider = {
      name: 'Mine',
      type: 'custom',
      baseUrl: started.url,
      apiKey: 'k',
      defaultModel: 'm',
    } as const
    const { id } = await conversation.ask('modelProviderCreate', provider)
    conversation.model.providerId = id
    await conversation.ask('aiAssistantCreateSession', { ...(await prepare(database)), id: sessionId })
    return conversation
  }

  /** Sends a message and lets the model answer with these, one request after the other. */
  async send(content: string, ...answers: ScriptedConversation['answers']): Promise<void> {
    this.answers = answers
    const { references, replaceMessageId } = this
    const message = { userMessageId: crypto.randomUUID(), content, references, replaceMessageId }
    const turn = { ...message, model: this.model, language: this.language }
    const { runId } = await this.ask('aiAssistantRunCreate', { sessionId: this.sessionId, ...turn })
    this.runId = runId
  }

  get run(): RunIdentity {
    return { sessionId: this.sessionId, runId: this.runId }
  }

  async status(): Promise<string> {
    const runs = await this.ask('aiAssistantRunSummariesList')
    return runs.find(({ runId }) => runId === this.runId)!.status
  }

  /** Waits until the run has ended or waits for its author, and answers how it stands. */
  async settled(): Promise<string> {
    for (;;) {
      const status = await this.status()
      if (status !== 'running') return status
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }

  events(): Promise<AssistantRunEvent[]> {
    return this.ask('aiAssistantRunJoin', this.run)
  }

  /** The cards that wait for the author, as every window shows them. */
  async cards(): Promise<AssistantInteraction[]> {
    const { items } = projectAssistantJournal(this.runId, await this.events())
    return items.flatMap((item) =>
      item.kind === 'tool' && item.interaction?.status === 'pending' ? item.interaction : [],
    )
  }

  /** What the first of them asks the author to decide on. */
  async proposal(): Promise<ApprovalTarget> {
    const [card] = await this.cards()
    const { target } = JSON.parse((card as { inputPreview: string }).inputPreview) as {
      target: ApprovalTarget
    }
    return target
  }

  /** Decides on all cards alike, and answers how the run stands then. */
  async decide(approved: boolean): Promise<string> {
    for (const { interactionId } of await this.cards())
      await this.ask('aiAssistantApprovalRespond', { ...this.run, interactionId, approved })
    return this.settled()
  }

  /** What the model was told of its calls in the last request. */
  toolAnswers(): string[] {
    const { messages } = this.server.requests.at(-1)!
    return messages.filter(({ role }) => role === 'tool').map(({ content }) => content as string)
  }

  /** The same as data, from that answer on. */
  results(from = 0): Record<string, unknown>[] {
    return this.toolAnswers()
      .slice(from)
      .map((answer) => JSON.parse(answer.slice(answer.indexOf('{'))) as Record<string, unknown>)
  }

  /** Lets the model call these tools, one answer after the other, and answers what it hears of them. */
  async call(...answers: Answer['calls'][]): Promise<Record<string, unknown>[]> {
    const before = this.server.requests.length > 0 ? this.toolAnswers().length : 0
    await this.send('Go', ...answers.map((calls) => ({ calls })), { text: ['Done.'] })
    const status = await this.settled()
    if (status !== 'completed' && status !== 'waiting_user') throw new Error(`The run is "${status}"`)
    return this.results(before)
  }

  async end(): Promise<void> {
    assistantSubsystem.cancelAssistantTasks!()
    await assistantSubsystem.abortAndFlushAllRuns!()
    clearAccountIpcHandlers()
    this.database.close()
    disposeChapterDocumentServices()
    await this.server.close()
    await rm(folder, { recursive: true, force: true })
  }
}
