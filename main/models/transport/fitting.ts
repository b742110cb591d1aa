import { type ProviderRefusal, runErrorCodeOf } from './refusal.ts'
import { alternating, type ChatRecord, oneByOne, spelledOut, withoutSystem } from './roles.ts'

/** A request of Chat Completions, as far as servers differ about it. */
export interface ChatBody {
  messages: ChatRecord[]
  tools?: { type: string; function: Record<string, unknown> }[]
  max_tokens?: number
  [field: string]: unknown
}

/** One way in which a model wants to be asked. */
export interface Fitting {
  name: string
  apply: (body: ChatBody) => ChatBody
}

interface Rule {
  name: string
  /** How servers say that this is what they don't take. */
  refusal: RegExp
  /** Undefined when there is nothing of the kind in the request. */
  fit: (body: ChatBody, message: string) => Fitting['apply'] | undefined
}

const without = (...fields: string[]): Rule['fit'] => {
  const isPresent = (body: ChatBody) => fields.some((field) => field in body)
  const drop = (body: ChatBody) =>
    Object.fromEntries(Object.entries(body).filter(([field]) => !fields.includes(field))) as ChatBody
  return (body) => (isPresent(body) ? drop : undefined)
}

/**
 * In the order in which they are tried. Tools are never left out: a model without them claims to have written what it
 * could not write.
 */
const RULES: readonly Rule[] = [
  {
    name: 'renamed output limit',
    refusal: /max_tokens.*use.*max_completion_tokens/is,
    fit: (body) => (body.max_tokens === undefined ? undefined : renameOutputLimit),
  },
  {
    name: 'lower output limit',
    refusal: /max_(completion_)?tokens|output tokens|completion tokens/i,
    fit: ({ max_tokens, max_completion_tokens }, message) =>
      limitOutput(Number(max_tokens ?? max_completion_tokens), message),
  },
  {
    name: 'no output limit',
    refusal: /max_(completion_)?tokens|output tokens|completion tokens/i,
    fit: without('max_tokens', 'max_completion_tokens'),
  },
  {
    name: 'no strict tools',
    refusal: /\bstrict\b/i,
    fit: ({ tools }) => (tools?.some((tool) => tool.function.strict !== undefined) ? looseTools : undefined),
  },
  {
    name: 'no usage',
    refusal: /stream_options|include_usage/i,
    fit: without('stream_options'),
  },
  {
    name: 'no reasoning effort',
    refusal: /reasoning[_. ]?effort|not support (thinking|reasoning)/i,
    fit: without('reasoning_effort'),
  },
  {
    name: 'any object',
    refusal: /response_format|json_schema|structured output/i,
    fit: (body) => (isHeldToSchema(body) ? anyObject : undefined),
  },
  {
    name: 'no response format',
    refusal: /response_format|json_object|json mode/i,
    fit: without('response_format'),
  },
  {
    name: 'no earlier reasoning',
    refusal: /reasoning_content/i,
    fit: ({ messages }) =>
      messages.some((message) => message.reasoning_content) ? withoutReasoning : undefined,
  },
  {
    name: 'no system message',
    refusal: /(system|developer) (role|message|instruction)s?\b.*\bnot (supported|enabled)/i,
    fit: ({ messages }) =>
      messages[0]?.role === 'system'
        ? (body) => ({ ...body, messages: withoutSystem(body.messages) })
        : undefined,
  },
  {
    name: 'one call at a time',
    refusal: /single tool.?calls?/i,
    fit: () => (body) => ({ ...body, messages: oneByOne(body.messages) }),
  },
  ...[alternating, spelledOut].map((arrange) => ({
    name: `roles ${arrange.name}`,
    refusal: /\balternat|unexpected role|expected last role|roles? .*\border\b/i,
    fit: () => (body: ChatBody) => ({ ...body, messages: arrange(body.messages) }),
  })),
]

/** What to change after this refusal, or nothing when another request would fare no better. */
export function proposeFitting(
  body: ChatBody,
  refusal: ProviderRefusal,
  applied: readonly Fitting[],
): Fitting | undefined {
  // Whoever shortens the conversation helps more than an answer without room.
  if (runErrorCodeOf(refusal) === 'context_budget_exceeded') return undefined
  const message = refusal.body ?? refusal.message ?? ''
  for (const { name, refusal: pattern, fit } of RULES) {
    if (applied.some((fitting) => fitting.name === name) || !pattern.test(message)) continue
    const apply = fit(body, message)
    if (apply) return { name, apply }
  }
  return undefined
}

export const fitted = (body: ChatBody, fittings: readonly Fitting[]): ChatBody =>
  fittings.reduce((fitting, { apply }) => apply(fitting), body)

function renameOutputLimit({ max_tokens, ...body }: ChatBody): ChatBody {
  return max_tokens === undefined ? body : { ...body, max_completion_tokens: max_tokens }
}

/** Most refusals name the most that the model gives; what is left of its window differs from request to request. */
function limitOutput(asked: number, message: string): Fitting['apply'] | undefined {
  if (/context/i.test(message)) return undefined
  const numbers = (message.match(/\d[\d,]*/g) ?? []).map((text) => Number(text.replaceAll(',', '')))
  const most = Math.max(...numbers.filter((number) => number < asked))
  if (!(most > 1)) return undefined
  return (body) => {
    const field = 'max_completion_tokens' in body ? 'max_completion_tokens' : 'max_tokens'
    const limit = body[field]
    return typeof limit === 'number' ? { ...body, [field]: Math.min(limit, most) } : body
  }
}

/** Some servers can promise an object, but none of a given kind. */
const isHeldToSchema = ({ response_format: format }: ChatBody) =>
  (format as { type?: string } | undefined)?.type === 'json_schema'
const anyObject = (body: ChatBody): ChatBody =>
  isHeldToSchema(body) ? { ...body, response_format: { type: 'json_object' } } : body

const looseTools = (body: ChatBody): ChatBody => ({
  ...body,
  ...(body.tools && {
    tools: body.tools.map((tool) => ({ ...tool, function: { ...tool.function, strict: undefined } })),
  }),
})

const withoutReasoning = (body: ChatBody): ChatBody => ({
  ...body,
  messages: body.messages.map((message) => ({ ...message, reasoning_content: undefined })),
})
