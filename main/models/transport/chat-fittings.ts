/*
 * Lists how a chat request can be changed when a server refuses it. Each rule pairs a pattern for
 * the words of the refusal with `fit`, which looks at the refused body and returns a function that
 * changes such a body, or nothing when the change would not apply. The transport sends the request
 * again with that change and, once it succeeds, keeps it for later requests to the same model. The
 * returned functions therefore also meet bodies other than the one that was refused, and must
 * leave alone what lacks the field in question.
 */
import { answerWithinWindow, lowerOutputLimit, type RequestBody, type Rule, without } from './fitting.ts'
import { alternating, type ChatRecord, oneByOne, spelledOut, withoutSystem } from './roles.ts'
import {
  picturesInWords,
  thinkingAloud,
  withoutMarks,
  withShortIds,
  withStandInSeals,
} from './wanted-back.ts'

/** A request of Chat Completions, as far as servers differ about it. */
interface ChatBody extends RequestBody {
  messages: ChatRecord[]
  tools?: object[]
  max_tokens?: number
  stream?: boolean
}

/**
 * Two rules share this pattern, so their order decides: a lower limit is tried before the limit is
 * left out altogether.
 */
const OUTPUT_LIMIT = /max_(completion_|output_)?tokens|output tokens|completion tokens/i

/**
 * In the order in which they are tried. Tools are never left out: a model without them claims to have written what it
 * could not write.
 */
export const CHAT_RULES: readonly Rule<ChatBody>[] = [
  {
    name: 'renamed output limit',
    refusal: /max_tokens.*use.*max_completion_tokens/is,
    fit: (body) => (body.max_tokens === undefined ? undefined : renameOutputLimit),
  },
  {
    name: 'answer within the window',
    refusal: /max_(completion_)?tokens|completion|output/i,
    makesRoom: true,
    fit: answerWithinWindow('max_tokens', 'max_completion_tokens'),
  },
  {
    name: 'lower output limit',
    refusal: OUTPUT_LIMIT,
    fit: lowerOutputLimit('max_tokens', 'max_completion_tokens'),
  },
  {
    name: 'no output limit',
    refusal: OUTPUT_LIMIT,
    fit: without('max_tokens', 'max_completion_tokens'),
  },
  {
    name: 'no usage',
    refusal: /stream_options|include_usage/i,
    fit: without('stream_options'),
  },
  {
    // Some models think unless told not to, and take no tools from whoever lets them.
    name: 'no reasoning beside tools',
    refusal: /reasoning_effort to '?none/i,
    // `tools` is looked at twice: first to see whether the rule applies, then in each later
    // request, which may have none and should keep its reasoning. The rule has to stand before the
    // next one, whose pattern also matches "reasoning_effort to 'none'" and would drop the field
    // instead.
    fit: ({ tools }) => tools && ((body) => (body.tools ? { ...body, reasoning_effort: 'none' } : body)),
  },
  {
    name: 'no reasoning effort',
    refusal: /reasoning[_. ]?effort|not support (thinking|reasoning)/i,
    fit: without('reasoning_effort'),
  },
  {
    name: 'any object',
    refusal: /response_format|json_schema|structured output/i,
    // Once the format is `json_object` this offers nothing more, and a further refusal falls to
    // the next rule, which removes the format.
    fit: (body) => (isHeldToSchema(body) ? anyObject : undefined),
  },
  {
    name: 'no response format',
    refusal: /response_format|json_object|json mode/i,
    fit: without('response_format'),
  },
  {
    name: 'a thought with each answer',
    refusal: /missing.*reasoning_content|reasoning_content.*(passed back|missing)/i,
    // Has to come before 'no earlier reasoning', whose pattern matches any mention of
    // `reasoning_content` and would take away the very thing that this server misses.
    fit: () => (body) => ({ ...body, messages: thinkingAloud(body.messages) }),
  },
  {
    name: 'a seal on each call',
    refusal: /thought_?signature/i,
    fit: () => (body) => ({ ...body, messages: withStandInSeals(body.messages) }),
  },
  {
    name: 'short call ids',
    refusal: /tool call id.*length of 9/i,
    fit: () => (body) => ({ ...body, messages: withShortIds(body.messages) }),
  },
  {
    name: 'no cache marks',
    refusal: /prompt_cache/i,
    fit: ({ prompt_cache_options: marks }) => (marks ? withoutCacheMarks : undefined),
  },
  {
    name: 'pictures in words',
    refusal: /(load|decode) image|image input is not supported/i,
    fit: () => (body) => ({ ...body, messages: picturesInWords(body.messages) }),
  },
  {
    name: 'in pieces',
    refusal: /non-streaming|stream ?= ?.?false|only supports? stream/i,
    // Only an explicit `false` is changed; a body without the field gets no proposal from this
    // rule.
    fit: ({ stream }) => (stream === false ? (body) => ({ ...body, stream: true }) : undefined),
  },
  {
    name: 'no earlier reasoning',
    refusal: /reasoning_content/i,
    // Applies only if some message carries reasoning; otherwise the same request would be sent
    // again unchanged.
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
    // The map makes two rules with the same pattern, `alternating` before `spelledOut`, so the
    // second is there if the server refuses the first arrangement too. Their names come from the
    // functions, so renaming a function also changes the name that is logged.
    fit: () => (body: ChatBody) => ({ ...body, messages: arrange(body.messages) }),
  })),
]

/**
 * The marks in the messages and the options of the request go together. The `undefined` stands
 * behind the spread, so it replaces the options that `body` still holds.
 */
function withoutCacheMarks({ messages, ...body }: ChatBody): ChatBody {
  return { ...body, messages: withoutMarks(messages), prompt_cache_options: undefined }
}

/**
 * A body without `max_tokens` is returned as it is, so a later request that sets no limit does not
 * gain an empty one.
 */
function renameOutputLimit({ max_tokens, ...body }: ChatBody): ChatBody {
  return max_tokens === undefined ? body : { ...body, max_completion_tokens: max_tokens }
}

/** Some servers can promise an object, but none of a given kind. */
const isHeldToSchema = ({ response_format: format }: ChatBody) =>
  (format as { type?: string } | undefined)?.type === 'json_schema'
/**
 * Asks again about the format, since a later request to this model may have none and must not be
 * made to answer in JSON.
 */
const anyObject = (body: ChatBody): ChatBody =>
  isHeldToSchema(body) ? { ...body, response_format: { type: 'json_object' } } : body

/**
 * Copies each message instead of changing it, so the body that was passed in keeps its reasoning.
 */
const withoutReasoning = (body: ChatBody): ChatBody => ({
  ...body,
  messages: body.messages.map((message) => ({ ...message, reasoning_content: undefined })),
})
