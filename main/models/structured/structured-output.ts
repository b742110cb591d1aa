import { z } from 'zod'
import { contextWindowOf } from '../../../shared/models/window.ts'
import { fillCopy, JSON_INSTRUCTION } from '../../prompts/index.ts'
import { logErrorMetadata } from '../../runtime/index.ts'
import { estimateTokensFromText, resolveOutputReserveTokens } from '../estimate.ts'
import type { NovelTextStreamInput } from '../stream/types.ts'
import { ModelRunError } from '../transport/failure.ts'
import { extractAndParseJson } from './find-object.ts'

interface StructuredMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

interface StructuredRequest<Wanted> extends Pick<
  NovelTextStreamInput,
  'credential' | 'gatewayContext' | 'modelOptions' | 'abortController'
> {
  messages: readonly StructuredMessage[]
  /** Every field must have a value in what it answers: some servers know no optional ones. */
  outputSchema: z.ZodType<Wanted>
}

/** Strict servers refuse a schema with one of them. The program itself checks what comes, and may do without the field. */
const REFUSED_WORDS = ['default', 'pattern', 'minimum', 'maximum'] as const

/**
 * One object from a model, as the schema wants it. Servers that can hold their answer to a schema are asked to; the others
 * read it in their instructions. Fails with a `ModelRunError`: "unusable_answer" when the model has said something else.
 */
export async function generateStructuredNovelOutput<Wanted>({
  messages,
  outputSchema,
  modelOptions,
  ...request
}: StructuredRequest<Wanted>): Promise<Wanted> {
  const { $schema: _, ...schema } = z.toJSONSchema(outputSchema, {
    target: 'draft-7',
    override({ jsonSchema }) {
      for (const word of REFUSED_WORDS) delete jsonSchema[word]
    },
  })
  const instruction = fillCopy(JSON_INSTRUCTION, { schema: JSON.stringify(schema, null, 2) })
  refuseWhatCannotFit(request.credential, [instruction, ...messages.map(({ content }) => content)])
  const { streamNovelText } = await import('../stream/stream-text.ts')
  const format = { name: 'answer', strict: true, schema }
  const answer = await streamNovelText({
    ...request,
    systemPrompts: [
      ...messages.flatMap(({ role, content }) => (role === 'system' ? [content] : [])),
      instruction,
    ],
    messages: messages.flatMap(({ role, content }) => (role === 'system' ? [] : [{ role, content }])),
    modelOptions: { response_format: { type: 'json_schema', json_schema: format }, ...modelOptions },
  })
  try {
    return extractAndParseJson(answer, outputSchema)
  } catch (error) {
    // In the model's own words: it may have declined, or asked something.
    const said = answer.trim().slice(0, 300)
    const reason = error instanceof Error ? error.message : String(error)
    const isQuote = !answer.includes('{')
    logErrorMetadata('[models] An answer was not the object that was wanted', error, {
      ids: { provider: request.credential.provider.id, model: request.credential.modelId },
      numbers: { bytes: Buffer.byteLength(answer) },
    })
    throw new ModelRunError('unusable_answer', isQuote ? said : `${reason} ${said}`, { isQuote })
  }
}

/** Some servers cut in silence what is too long, and the instruction would be the first to go. */
function refuseWhatCannotFit(
  { provider, modelId }: NovelTextStreamInput['credential'],
  texts: readonly string[],
): void {
  const window = contextWindowOf(provider, modelId)
  if (window === null) return
  const { tokensPerEstimate = 1 } = provider.learnedSizes?.[modelId] ?? {}
  const tokens = tokensPerEstimate * texts.reduce((sum, text) => sum + estimateTokensFromText(text), 0)
  if (tokens + resolveOutputReserveTokens(provider.parameters.maxTokens, window) > window)
    throw new ModelRunError('context_budget_exceeded', 'The request is longer than the model can read.', {
      reachedServer: false,
    })
}
