/*
 * Judges a request as one particular provider would: each entry of the table reads the body as it
 * was sent and gives either the text of a refusal or a falsy value. Beside that, an entry can
 * carry an id maker and flags for the shape of its answers. The scripted model picks an entry by
 * its name, asks it after the general checks have passed, and hands it on together with the
 * answer. The entries keep no state between requests.
 */
import { randomUUID } from 'node:crypto'
import type { ChatMessage, ModelRequest } from './script.ts'

/** How one provider differs from the others. */
export interface Provider {
  /** What it doesn't take, in its own words. */
  refuses(request: ModelRequest): string | false | undefined
  callId?: () => string
  /** Where it puts what it has sealed of its model's thoughts. */
  seals?: 'calls' | 'message'
  /** Thoughts and words come in one list. */
  speaksInParts?: true
  /** Each call of an answer has the number 0. */
  countsNoCalls?: true
}

/**
 * A missing list counts as empty, so a Responses body, which brings `input` instead of `messages`,
 * has no answers, calls or roles here and passes the checks built on them.
 */
const answersIn = ({ messages = [] }: ModelRequest) => messages.filter(({ role }) => role === 'assistant')
const callsIn = (request: ModelRequest) => answersIn(request).flatMap(({ tool_calls: calls = [] }) => calls)
const rolesIn = ({ messages = [] }: ModelRequest) => messages.map(({ role }) => role)

const OUTPUT_LIMIT = 'Unsupported parameter: max_output_tokens'
/**
 * Marks the ids that `callId` of OpenRouter makes, so that its `refuses` asks for sealed thoughts
 * only behind calls made here and lets calls with other ids pass.
 */
const OWN_CALL = 'tool_'

/** As their documentation and those who use them tell it. */
export const PROVIDERS = {
  OpenAI: {
    refuses({ max_tokens: older, max_completion_tokens: limit, tools, reasoning_effort: effort, input }) {
      if (input !== undefined) return undefined
      if (older !== undefined)
        return "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead."
      if (limit === 1)
        return 'Could not finish the message because max_tokens or model output limit was reached. Please try again with higher max_tokens.'
      // An absent effort differs from 'none' too, so tools without any effort are refused, while
      // an empty list of tools passes.
      return (
        Boolean(tools?.length) &&
        effort !== 'none' &&
        "Function tools with reasoning_effort are not supported for this model in /v1/chat/completions. To use function tools, use /v1/responses or set reasoning_effort to 'none'."
      )
    },
  },
  DeepSeek: {
    // Only an absent thought counts, in answers without calls as well; an empty text passes here
    // but not with Kimi.
    refuses: (request) =>
      request.response_format?.type === 'json_schema'
        ? 'This response_format type is unavailable now'
        : answersIn(request).some(({ reasoning_content: thought }) => thought === undefined) &&
          'The `reasoning_content` in the thinking mode must be passed back to the API.',
  },
  Kimi: {
    refuses: (request) =>
      answersIn(request).some(({ reasoning_content: thought }) => !thought) &&
      'thinking is enabled but reasoning_content is missing in assistant tool call message at index 2',
  },
  Gemini: {
    refuses: (request) =>
      callsIn(request).some(({ extra_content: extra }) => !extra?.google?.thought_signature) &&
      'Function call is missing a thought_signature in functionCall parts. This is required for tools to work correctly',
    seals: 'calls',
    countsNoCalls: true,
  },
  OpenRouter: {
    refuses: (request) =>
      answersIn(request).some(
        ({ tool_calls: [call] = [], reasoning_details: details }) =>
          call?.id.startsWith(OWN_CALL) && !details?.length,
      ) && 'Function call is missing a thought_signature in functionCall parts.',
    callId: () => OWN_CALL + randomUUID(),
    seals: 'message',
  },
  'a gateway to Gemini': {
    // Searching the printed tools finds the words at any depth. `"type":["string","null"]`
    // matches, `"type":"string"` doesn't.
    refuses: ({ tools }) =>
      /"additionalProperties"|"type":\[/.test(JSON.stringify(tools ?? [])) &&
      `Invalid JSON payload received. Unknown name "additionalProperties" at 'tools[0].function_declarations[0].parameters': Cannot find field.`,
  },
  Mistral: {
    refuses(request) {
      const call = callsIn(request).find(({ id }) => !/^[a-z\d]{9}$/i.test(id))
      if (call) return `Tool call id was ${call.id} but must be a-z, A-Z, 0-9, with a length of 9.`
      const isBehindTool = rolesIn(request).some((role, at, all) => role === 'user' && all[at - 1] === 'tool')
      return isBehindTool && "Unexpected role 'user' after role 'tool'"
    },
    // The last group of a UUID has twelve hex digits, so its last nine contain no hyphen and pass
    // the test in `refuses`.
    callId: () => randomUUID().slice(-9),
    speaksInParts: true,
  },
  'a local model': {
    // Places are counted anew once a leading system message is dropped: even ones must be the
    // user's, odd ones must not. So user, assistant, tool fails at place 2.
    refuses: (request) =>
      rolesIn(request)
        .filter((role, at) => at > 0 || role !== 'system')
        .some((role, at) => (role === 'user') !== (at % 2 === 0)) &&
      'Conversation roles must alternate user/assistant/user/assistant/...',
  },
  DashScope: {
    refuses: ({ stream }) =>
      !stream && 'parameter.enable_thinking must be set to false for non-streaming calls',
  },
  Sub2API: {
    refuses({ input, instructions, ...request }) {
      if (request.max_tokens ?? request.max_completion_tokens ?? request.max_output_tokens)
        return OUTPUT_LIMIT
      return input !== undefined && !instructions && 'Instructions are required'
    },
  },
} satisfies Record<string, Provider>

export type ProviderName = keyof typeof PROVIDERS

/** Sealed thoughts as they go with a message. */
export const sealedThoughts = (): NonNullable<ChatMessage['reasoning_details']> => [
  { type: 'reasoning.encrypted', data: randomUUID(), index: 0 },
]
