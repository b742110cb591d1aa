import { useMatches } from '@tanstack/react-router'

export const ASSISTANT_PAGE = '/ai-assistant'

/**
 * The page before the author's eyes. The address is ahead of it while the next one loads: until that is there, they write on in
 * the message field of this one.
 */
export function useShownPage(): { pathname: string; session: string | undefined } {
  const pathname = useMatches({ select: (matches) => matches.at(-1)!.pathname })
  const session = useMatches({
    select(matches) {
      const { search } = matches.at(-1)!
      return 'session' in search && typeof search.session === 'string' ? search.session : undefined
    },
  })
  return { pathname, session }
}
