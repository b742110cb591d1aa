/*
 * Sends a conversation through the Responses API and turns the streamed answer into chunks of the
 * framework. On the way out, messages come from the request source instead of the options, tools
 * are filtered by it, and stored items take the place of converted messages. On the way back,
 * events pass through notingFailure and mendedEvents before the framework reads them. The watch
 * and the notes are handed in from outside and filled while the stream is read, so they are
 * complete only once it has ended.
 */
import { OpenAIBaseResponsesTextAdapter } from '@tanstack/openai-base'
import type OpenAI from 'openai'
import type { ResponseInput, ResponseStreamEvent } from 'openai/resources/responses/responses'
import type { RequestWatch } from '../transport/exchange.ts'
import { notingFailure } from './broken-off.ts'
import { withResponsesCacheMarks } from './cache-marks.ts'
import { type AnswerNotes, freshIds, type RequestSource, withoutInputs } from './chat-adapter.ts'
import { mendedEvents } from './responses-events.ts'
import type { ModelMessage } from './types.ts'

type Options = Parameters<OpenAIBaseResponsesTextAdapter<string>['chatStream']>[0]

/** What real servers refuse to go below. */
const LEAST_OUTPUT_TOKENS = 16

/** Responses: the same conversation, but the model gets back its own items where it has said something itself. */
export class ResponsesAdapter extends OpenAIBaseResponsesTextAdapter<string> {
  readonly #source: RequestSource
  readonly #watch: RequestWatch
  readonly #notes: AnswerNotes

  constructor(model: string, client: OpenAI, source: RequestSource, watch: RequestWatch, notes: AnswerNotes) {
    super(model, 'responses', client)
    this.#source = source
    this.#watch = watch
    this.#notes = notes
  }

  protected override mapOptionsToRequest(options: Options) {
    const messages = this.#source.messages()
    const modelOptions = responsesOptions(options.modelOptions ?? {}, this.#source.spentOutputTokens())
    // Counted in messages, before the conversion can make several input items out of one.
    const passing = messages.filter(({ metadata }) => metadata?.isPassing).length
    const tools = this.#source.offered(options.tools)?.map(({ name, description, inputSchema }) => ({
      type: 'function' as const,
      name,
      description,
      parameters: inputSchema as Record<string, unknown>,
      // Here it has to be said.
      strict: false,
    }))
    // The framework gets no tools to map. They are added afterwards, and an empty list leaves the
    // field out altogether.
    const request = super.mapOptionsToRequest({ ...options, messages, modelOptions, tools: undefined })
    return withResponsesCacheMarks({ ...request, ...(tools?.length && { tools }) }, passing)
  }

  protected override convertMessagesToInput(messages: ModelMessage[]): ResponseInput {
    return messages.flatMap((message) => {
      const items = message.metadata?.items as ResponseInput | undefined
      // Items replace the whole message, its content included, so they have to hold all that it
      // said.
      if (items) return items
      const converted = super.convertMessagesToInput([message])
      // The framework puts calls before what was said with them.
      const isCall = ({ type }: (typeof converted)[number]) => type === 'function_call'
      return [...converted.filter((item) => !isCall(item)), ...converted.filter(isCall)]
    })
  }

  protected override async *processStreamChunks(
    stream: AsyncIterable<ResponseStreamEvent>,
    ...rest: Parameters<OpenAIBaseResponsesTextAdapter<string>['processStreamChunks']> extends [
      unknown,
      ...infer Others,
    ]
      ? Others
      : never
  ) {
    // mendedEvents appends to argsTexts and sets items only for some answers, so what an earlier
    // stream left would pass for this one's.
    this.#notes.argsTexts.clear()
    this.#notes.items = undefined
    const freshId = freshIds(this.#source.usedCallIds)
    const events = mendedEvents(notingFailure(stream, this.#watch), {
      watch: this.#watch,
      notes: this.#notes,
      freshId,
    })
    yield* withoutInputs(super.processStreamChunks(events, ...rest))
  }
}

/** The options of Chat Completions under the names that they have here. Nothing of the author's is kept there. */
function responsesOptions(
  options: Readonly<Record<string, unknown>>,
  spentOutputTokens: number,
): Record<string, unknown> {
  const {
    max_tokens: limit,
    reasoning_effort: effort,
    reasoning_summary: summary,
    response_format: format,
    ...others
  } = options
  // The inner object is lifted up a level: { type, json_schema: { name, schema } } becomes { type,
  // name, schema }.
  const { type, json_schema: schema } = (format ?? {}) as { type?: string; json_schema?: object }
  // With a limit of 1000 and 300 tokens spent, 700 are left. With 995 spent it asks for 16, not 5.
  return {
    ...others,
    store: false,
    include: ['reasoning.encrypted_content'],
    ...(typeof limit === 'number' && {
      max_output_tokens: Math.max(LEAST_OUTPUT_TOKENS, limit - spentOutputTokens),
    }),
    ...(Boolean(effort || summary) && { reasoning: { effort, summary } }),
    ...(type && { text: { format: { type, ...schema } } }),
  }
}
