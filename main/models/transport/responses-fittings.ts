/*
 * Tells how a request of Responses is changed once a server has refused it. Rules pair a pattern
 * for the words of the refusal with a `fit`; those written out here look at the body and give
 * either a function that makes the next body, or undefined where there is nothing to change. The
 * helpers below build that body by spreading the old one, so its other fields go along.
 */
import { answerWithinWindow, lowerOutputLimit, type RequestBody, type Rule, without } from './fitting.ts'
import { withoutMarks } from './wanted-back.ts'

interface InputItem extends Record<string, unknown> {
  type?: string
  role?: string
  content?: string | { text?: string }[]
}

/** A request of Responses. */
interface ResponsesBody extends RequestBody {
  input: InputItem[]
  reasoning?: Record<string, unknown>
  tools?: Record<string, unknown>[]
}

/** In the order in which they are tried. */
export const RESPONSES_RULES: readonly Rule<ResponsesBody>[] = [
  {
    name: 'answer within the window',
    refusal: /max_(output_)?tokens|completion|output/i,
    makesRoom: true,
    fit: answerWithinWindow('max_output_tokens'),
  },
  {
    name: 'lower output limit',
    refusal: /max_output_tokens|output tokens/i,
    fit: lowerOutputLimit('max_output_tokens'),
  },
  { name: 'no output limit', refusal: /max_output_tokens|output tokens/i, fit: without('max_output_tokens') },
  {
    name: 'no strict tools',
    refusal: /\bstrict\b/i,
    // One tool that names `strict`, even as false, is enough. The new body sets it to undefined,
    // which JSON leaves out, so at a second look this rule has nothing more to offer.
    fit: ({ tools }) =>
      tools?.some(({ strict }) => strict !== undefined)
        ? (body) => ({ ...body, tools: body.tools?.map((tool) => ({ ...tool, strict: undefined })) })
        : undefined,
  },
  {
    name: 'no reasoning summary',
    refusal: /reasoning[_. ]?summar/i,
    fit: ({ reasoning }) =>
      reasoning?.summary
        ? (body) => ({ ...body, reasoning: { ...body.reasoning, summary: undefined } })
        : undefined,
  },
  {
    name: 'no sealed reasoning',
    refusal: /encrypted|\binclude\b/i,
    fit: without('include'),
  },
  {
    name: 'no reasoning effort',
    refusal: /reasoning[_. ]?effort|'reasoning'|not support (thinking|reasoning)/i,
    fit: without('reasoning'),
  },
  { name: 'no format', refusal: /text\.format|json_schema|structured output/i, fit: without('text') },
  {
    // They have to become a message to be marked.
    name: 'plain instructions',
    refusal: /prompt_cache_(options|breakpoint)|instructions are required/i,
    fit: ({ instructions }) => (instructions ? undefined : withPlainInstructions),
  },
  { name: 'no cache key', refusal: /prompt_cache_key/i, fit: without('prompt_cache_key') },
  {
    // Whatever is wrong with them, the same words without them are understood by all.
    name: 'no items of its own',
    refusal: /\binput\b|\bitems?\b|output_text|\bid\b/i,
    fit: ({ input }) => (Array.isArray(input) && input.some(isOwnItem) ? inOurWords : undefined),
  },
]

function withPlainInstructions(body: ResponsesBody): ResponsesBody {
  const input = Array.isArray(body.input) ? withoutMarks(body.input) : body.input
  const plain = { ...body, input, prompt_cache_options: undefined }
  if (body.instructions) return plain
  const [first, ...rest] = Array.isArray(input) ? input : []
  // A leading developer message made of parts moves into `instructions`: 'Be ' and 'brief.' become
  // 'Be brief.', and `rest` keeps them from being said twice. Otherwise the input stays and
  // 'Answer.' fills the field.
  return first?.role === 'developer' && Array.isArray(first.content)
    ? { ...plain, instructions: first.content.map(({ text }) => text).join(''), input: rest }
    : { ...plain, instructions: 'Answer.' }
}

const isOwnItem = ({ type, id }: InputItem) => type === 'reasoning' || id !== undefined

/**
 * Reasoning items go altogether. An item with an id loses `id` and `status`, and its parts become
 * one string: 'Blue' and '.' give 'Blue.'. Where there was no content, none is added.
 */
const inOurWords = (body: ResponsesBody): ResponsesBody => ({
  ...body,
  input: body.input
    .filter(({ type }) => type !== 'reasoning')
    .map((item) => {
      if (!isOwnItem(item)) return item
      const { id: _, status: __, content, ...plain } = item
      const said = Array.isArray(content) ? content.map(({ text }) => text ?? '').join('') : content
      return said === undefined ? plain : { ...plain, content: said }
    }),
})
