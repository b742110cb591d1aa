import type { ProviderRefusal } from './refusal.ts'

/** How servers say that a request is longer than what their model can read. Their codes are rarely of any help. */
const OVERFLOW = [
  /prompt (is )?too long|input is too long/i,
  /request_too_large|context[_ ](length|size|window)[_ ]exceeded|exceed_context_size/i,
  /exceeds? the (context window|available context size)|context window exceeds/i,
  /token count.*exceeds|exceeded model token limit|token limit exceeded|too many tokens/i,
  /maximum (prompt|context) length|(greater|longer) than the context length|context length of only/i,
  /reduce the length of (the|your) (messages|prompt|input)/i,
]
/** Too much in one minute, which is something else. */
const RATE = /rate limit|too many requests|throttl|per minute|please wait/i

export function isOverflow({ status, message, body }: ProviderRefusal): boolean {
  const said = [message, body].filter(Boolean).join('\n')
  if (status === 429 || RATE.test(said)) return false
  // Some give no reason at all, and nothing else is refused that way.
  return status === 413 || (status === 400 && body === '') || OVERFLOW.some((way) => way.test(said))
}

/** What a refusal says of sizes, in the server's own tokens. */
export interface NamedSizes {
  windowTokens?: number
  /** Of the conversation that was refused, without room for an answer. */
  requestTokens?: number
}

const NUMBER = String.raw`(\d[\d,]{2,})`
const WINDOW = [
  `> ${NUMBER} maximum`,
  `${NUMBER} maximum context length`,
  String.raw`(?:length (?:is|of(?: only)?)|limit of|token limit:|tokens allowed \(?|context size \(|"n_ctx":)\s*${NUMBER}`,
].map((said) => new RegExp(said, 'i'))
const REQUEST = [
  `${NUMBER} in the messages`,
  String.raw`(?:too long:|token count(?: of)?|request contains|prompt contains|"n_prompt_tokens":)\s*\(?${NUMBER}`,
].map((said) => new RegExp(said, 'i'))

export function sizesIn(refusal: string): NamedSizes {
  const numberAfter = (ways: readonly RegExp[]) => {
    const found = ways.map((said) => said.exec(refusal)?.[1]).find(Boolean)
    return found === undefined ? undefined : Number(found.replaceAll(',', ''))
  }
  return { windowTokens: numberAfter(WINDOW), requestTokens: numberAfter(REQUEST) }
}
