import { toolRow } from '../../../shared/assistant/index.ts'
import { createProseReader } from '../../../shared/assistant/prose-reader.ts'
import { parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import type { VariationHint } from '../../../shared/rewriting/index.ts'
import { toolFailureMessage } from '../../assistant/calls/index.ts'
import { projectToolResult, type ToolInstance } from '../../assistant/record/index.ts'
import {
  type DeclaredCall,
  type ModelMessage,
  type ModelProviderCredential,
  type NovelTextUsage,
  resolveModelCapabilities,
  streamNovelText,
} from '../../models/index.ts'
import { fillCopy, runtimeNotice, VERSION_COPY } from '../../prompts/index.ts'
import { createAssistantTools } from '../../tools/index.ts'
import type { WrittenAnchor } from './anchor.ts'

/** A model may look something up first; the last of them has to write. */
const MAX_REQUESTS = 12

interface CandidateOptions {
  credential: ModelProviderCredential & { apiKey: string }
  hint: VariationHint | undefined
  /** Of this version, for whoever keeps the requests of one run together. */
  operationId: string
  signal: AbortSignal
  onDelta: (delta: string) => void
  /** What all of its requests have taken until now. */
  onUsage: (usage: Pick<NovelTextUsage, 'promptTokens' | 'completionTokens'>) => void
}

/**
 * Has a chapter written once more by the very request with which it was written, so that the versions compare fairly and the
 * provider knows the beginning. Tools that read answer as always, and nothing of it is stored; the one that writes brings
 * the text. Answers nothing when the model has written none.
 */
export async function runForkCandidate(
  { call, scope, envelope, standing }: WrittenAnchor,
  { credential, hint, operationId, signal, onDelta, onUsage }: CandidateOptions,
): Promise<string | undefined> {
  const { toolName } = call
  const copy = VERSION_COPY[scope.language]
  const onlyWrite = fillCopy(copy.onlyWrite, { tool: toolName })
  const tools = await createAssistantTools({ ...scope, isOnlooker: true })
  const isSame = credential.provider.id === envelope.providerId && credential.modelId === envelope.modelId
  const { chatReasoningReplay } = resolveModelCapabilities(credential.provider)
  const messages = [
    ...(isSame ? envelope.messages : envelope.messages.map(withoutThoughts)),
    passing({ role: 'user', content: buildForkVariationTurn(copy, { toolName, hint, standing }) }),
  ]
  const spent = { promptTokens: 0, completionTokens: 0 }
  let firstWrite: string | undefined

  async function answerOf(declared: DeclaredCall): Promise<string> {
    const tool = tools.find(({ name }) => name === declared.toolName)
    if (!tool || declared.isTruncated || !onlyReads(declared.toolName)) return onlyWrite
    const asked: ToolInstance = {
      ...call,
      id: crypto.randomUUID(),
      toolName: declared.toolName,
      args: declared.argsText,
    }
    const result = await tool.look(asked, signal).catch((error: unknown) => {
      signal.throwIfAborted()
      return { error: toolFailureMessage(error) }
    })
    return projectToolResult(result, { budgetBytes: toolRow(declared.toolName)?.resultBytes })
  }

  for (let request = 1; request <= MAX_REQUESTS; request++) {
    let calls: readonly DeclaredCall[] = []
    let items: readonly object[] | undefined
    let thought = ''
    const written = new Map<string, { args: string; readOn: ReturnType<typeof createProseReader> }>()
    const content = await streamNovelText({
      credential,
      systemPrompts: envelope.systemPrompts,
      tools: envelope.tools.map((tool) => ({ ...tool, execute: () => Promise.resolve(null) })),
      messages,
      openCalls: () => [{ role: 'user', content: '' }],
      usedCallIds: () => messages.flatMap(({ toolCalls = [] }) => toolCalls.map(({ id }) => id)),
      abortController: { signal },
      gatewayContext: { conversationId: call.sessionId, operationId },
      onReasoning: (delta) => void (thought += delta),
      onToolCall(event) {
        if (event.phase !== 'args' || event.toolName !== toolName) return
        const { toolCallId: id } = event
        const text = written.get(id) ?? { args: '', readOn: createProseReader() }
        written.set(id, text)
        text.args += event.delta
        const delta = text.readOn(text.args)
        if (!delta) return
        // Only the first try is shown as it comes: the text of another one would stand behind it.
        if (firstWrite === undefined && isSameChapter(parseToolArgsJson(text.args).value, call))
          firstWrite = id
        if (id === firstWrite) onDelta(delta)
      },
      onUsage({ promptTokens, completionTokens }) {
        spent.promptTokens += promptTokens
        spent.completionTokens += completionTokens
        onUsage(spent)
      },
      onAnswerFinished(declared, own) {
        calls = declared
        items = own
      },
    })
    const text = calls.map((declared) => writtenBy(declared, call)).find((written) => written !== undefined)
    if (text !== undefined || calls.length === 0) return text?.trim() ? text : undefined
    const isReplayed = chatReasoningReplay !== 'none' && chatReasoningReplay !== 'forbidden'
    messages.push(
      passing({
        role: 'assistant',
        content: content || null,
        toolCalls: calls.map((declared) => ({
          id: declared.toolCallId,
          type: 'function',
          function: { name: declared.toolName, arguments: declared.argsText || '{}' },
        })),
        ...(thought && isReplayed && { thinking: [{ content: thought }] }),
        metadata: { items },
      }),
    )
    for (const declared of calls)
      messages.push(
        passing({ role: 'tool', toolCallId: declared.toolCallId, content: await answerOf(declared) }),
      )
  }
  return undefined
}

/** The text of a whole call that writes the same chapter. */
function writtenBy(declared: DeclaredCall, original: ToolInstance): string | undefined {
  if (declared.toolName !== original.toolName || declared.isTruncated) return undefined
  const given = parseToolArgsJson(declared.argsText).value
  return isSameChapter(given, original) && typeof given?.content === 'string' ? given.content : undefined
}

/** One answer can have written several, and a model may write all of them again. */
function isSameChapter(given: Record<string, unknown> | null | undefined, { args }: ToolInstance): boolean {
  const first = parseToolArgsJson(args).value
  return ['kind', 'mode', 'name'].every((field) => given?.[field] === first?.[field])
}

function onlyReads(toolName: string): boolean {
  const row = toolRow(toolName)
  return (
    row?.effect === 'read_only' &&
    row.access === 'shared' &&
    row.approval === 'never' &&
    toolName !== 'load_tools'
  )
}

function buildForkVariationTurn(
  copy: (typeof VERSION_COPY)['zh-CN'],
  { toolName, hint, standing }: Pick<WrittenAnchor, 'standing'> & { toolName: string; hint?: VariationHint },
): string {
  const { title: chapter, text: originalContent } = standing
  const basis = !standing.before && `${copy.basis}\n${JSON.stringify({ chapter, originalContent })}`
  return runtimeNotice(
    [copy.again, hint && copy.hints[hint], basis, fillCopy(copy.write, { tool: toolName })]
      .filter(Boolean)
      .join('\n'),
  )
}

/** The provider keeps what came before. */
const passing = (message: ModelMessage): ModelMessage => ({
  ...message,
  metadata: { ...message.metadata, isPassing: true },
})

/** Another model must not read what this one has thought. */
const withoutThoughts = (message: ModelMessage): ModelMessage => ({
  ...message,
  thinking: undefined,
  metadata: { ...message.metadata, items: undefined },
})
