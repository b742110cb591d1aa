import {
  estimateProviderInputTokens,
  estimateTokensFromText,
  type ModelMessage,
  type ModelProviderCredential,
  ModelRunError,
  type NovelTextUsage,
  resolveModelCapabilities,
} from '../../models/index.ts'
import { accessToWords } from '../../novel/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import type { LocalDatabase, NarrativeLanguage } from '../../runtime/index.ts'
import type { AssistantTool, HandleScope, ProgressGuard } from '../calls/index.ts'
import { assistantPorts } from '../ports.ts'
import { type AssistantRun, compileTranscript, novelOfSession, openTranscript } from '../record/index.ts'
import { ModelRoom, roomForNovel } from './model-room.ts'
import { buildContextPrompt } from './novel-context.ts'
import { offeredTools } from './offered-tools.ts'
import { compileProviderInput, notice, type ProjectionTarget } from './provider-input.ts'
import { buildRunState, forgetRunState } from './run-state.ts'
import { type RequestSize, shortenResults } from './shorten-results.ts'
import { readTurnSkills } from './skill-context.ts'
import { prepareToolAnswers } from './tool-answers.ts'
import { buildWorkState } from './work-state.ts'

interface RequestScope {
  run: AssistantRun
  credential: ModelProviderCredential
  /** Whose names the model uses for what it is told of. */
  handles: HandleScope
  /** As the tools were made for. */
  windowTokens: number | null
  hasGlobalMemory: boolean
  language: NarrativeLanguage
  systemPrompt: string
  tools: readonly AssistantTool[]
  /** The run has spent its budget, and this is its last request. */
  isWrapup: boolean
  progress: ProgressGuard
  /** The model has just said nothing, and is asked again. */
  isSilent: () => boolean
  /** Sums up what is older; true when the conversation has become shorter. */
  compact(size: RequestSize, target: ProjectionTarget): Promise<boolean>
}

export interface RequestInput {
  /** Awaited before each request: it must fit. */
  prepare: () => Promise<void>
  messages: () => ModelMessage[]
  /** Those that the request holds. */
  tools: () => readonly string[]
  onUsage(usage: NovelTextUsage): Promise<void>
  /** After a request that failed. True when it was too long, and the next one will be shorter. */
  makeRoom(error: unknown): Promise<boolean>
}

/** Refusals of one turn; each halves the request at most, so further ones have another reason. */
const MAX_REFUSALS = 8

/**
 * The messages of each request of a turn: first the novel as it stood when the turn began, or at the latest summary, then
 * everything that was said, with the state of the work behind the author's latest words, last what changes from request to
 * request. In this order the provider's cache holds for all but the end.
 */
export async function createRequestInput(
  database: LocalDatabase,
  scope: RequestScope,
): Promise<RequestInput> {
  const { run, credential, handles, windowTokens, language, isWrapup, progress, hasGlobalMemory } = scope
  const room = new ModelRoom(database, credential)
  const maxTokens = roomForNovel(credential)
  // A helper on the web knows its brief alone: pages that it reads could ask it for the rest.
  const canLoadSkills = scope.tools.some(({ name }) => name === 'read_skill')
  const readContext = async () =>
    run.role !== 'web_helper' &&
    (await accessToWords(() => database).write((db) => {
      const { projectId } = handles
      const novelId = novelOfSession(db, handles)
      const skills = canLoadSkills
        ? readTurnSkills(db, { runId: run.id, sessionId: run.sessionId, projectId, novelId, language })
        : null
      return buildContextPrompt(db, handles, {
        projectId: novelId,
        language,
        hasGlobalMemory,
        maxTokens,
        skills,
      })
    }))
  let context = await readContext()
  const target = {
    language,
    model: run,
    reasoning: resolveModelCapabilities(credential.provider),
    canReadResults: scope.tools.some(({ name }) => name === 'read_tool_result'),
  }
  const readTranscript = await openTranscript(database, run.sessionId)
  let prepared = {
    messages: [] as ModelMessage[],
    tools: [] as readonly string[],
    estimate: 0,
    canBeShorter: true,
  }
  let refusals = 0
  let heard: string | null = null

  async function compile(shortened?: ReadonlyMap<string, number>) {
    const items = compileTranscript(database.read(readTranscript))
    const tools = offeredTools(database, { ...handles, windowTokens }, scope.tools)
    const declared = tools.map(({ name, description, inputSchema }) => ({ name, description, inputSchema }))
    const fixedTokens = estimateTokensFromText(scope.systemPrompt + JSON.stringify(declared))
    const state = notice(await buildRunState(database, run, handles, language))
    const news = isWrapup
      ? [assistantRuntimeCopy[language].wrapup]
      : [
          buildWorkState(items, run.id),
          heard,
          progress.warnings(),
          scope.isSilent() && assistantRuntimeCopy[language].silence,
        ].filter(Boolean)
    const before = context ? [notice(context)] : []
    const after = news.length > 0 ? [{ ...notice(news.join('\n')), metadata: { isPassing: true } }] : []
    await prepareToolAnswers(items, { ...target, shortened })
    const said = compileProviderInput(
      items,
      { ...target, shortened },
      { messageId: run.userMessageId, notice: state },
    )
    const messages = [...before, ...said, ...after]
    const besideTokens = fixedTokens + estimateProviderInputTokens([...before, state, ...after])
    return {
      items,
      messages,
      tools: tools.map(({ name }) => name),
      besideTokens,
      estimate: fixedTokens + estimateProviderInputTokens(messages),
      // With one message alone, or no room even for what stands beside them all, no summary helps.
      canBeShorter: items.length > 1 && room.tokensOf(besideTokens) < (room.windowTokens ?? Infinity),
    }
  }

  return {
    async prepare() {
      if (!isWrapup) heard = await assistantPorts.hearFromOthers(database, run)
      let request = await compile()
      const sizeNow = (): RequestSize | null => {
        const { windowTokens, reserveTokens, tokensOf } = room
        const { estimate, besideTokens } = request
        return windowTokens
          ? {
              windowTokens,
              reserveTokens,
              tokensOf,
              fixedTokens: tokensOf(besideTokens),
              tokens: tokensOf(estimate),
            }
          : null
      }
      const size = sizeNow()
      if (size && (await scope.compact(size, target))) {
        // What the run itself has written of the novel's rules, or of its plotlines, may have left the model's eyes.
        forgetRunState(run.sessionId)
        context = await readContext()
        request = await compile()
      }
      const left = sizeNow()
      const shortened = left && (await shortenResults(database, run.sessionId, request.items, left, target))
      if (shortened) {
        progress.forget(shortened.keys())
        request = await compile(shortened)
      }
      prepared = request
      // What was learned may be out of date: then the server says so.
      if (left && !room.isLearned && room.tokensOf(request.estimate) > left.windowTokens)
        throw new ModelRunError(
          request.canBeShorter ? 'context_budget_exceeded' : 'context_too_small',
          'The request is longer than the model can read.',
          { reachedServer: false },
        )
    },
    messages: () => prepared.messages,
    tools: () => prepared.tools,
    onUsage: (usage) => {
      const hasPictures = prepared.messages.some(({ content }) => Array.isArray(content))
      return room.hearUsage(prepared.estimate, usage, hasPictures)
    },
    async makeRoom(error) {
      const isTooLong = error instanceof ModelRunError && error.code === 'context_budget_exceeded'
      if (!isTooLong || !error.reachedServer || ++refusals > MAX_REFUSALS) return false
      if (!prepared.canBeShorter)
        throw new ModelRunError('context_too_small', error.message, { isQuote: error.isQuote })
      return room.hearRefusal(prepared.estimate, error)
    },
  }
}
