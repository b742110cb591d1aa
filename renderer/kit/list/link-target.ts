/** What a link into a new browsing context must carry, so that the opened page cannot reach back. */
export const BLANK_TARGET_REL_TOKENS = ['noopener', 'noreferrer'] as const

/** The `target` and `rel` of a link; a link into a new browsing context gets the tokens that it lacks. */
export function computeTargetAndRel(target?: string, rel?: string): { target?: string; rel?: string } {
  if (target !== '_blank') return { target, rel }
  const tokens = rel?.split(/\s+/).filter(Boolean) ?? []
  const missing = BLANK_TARGET_REL_TOKENS.filter((token) => !tokens.includes(token))
  return { target, rel: [...tokens, ...missing].join(' ') }
}
