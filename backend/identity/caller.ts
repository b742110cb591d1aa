/*
 * Turns the authorization header of a call into an account id, or refuses the call as
 * Unauthenticated.
 */
import { Code, ConnectError, type HandlerContext } from '@connectrpc/connect'
import type { Sessions } from './sessions.ts'

/** The account whose access token a call brings. */
export function callerOf(sessions: Sessions, { requestHeader }: HandlerContext): string {
  // A header that is missing or of another form becomes an empty token.
  const [, token = ''] = /^Bearer (.+)$/.exec(requestHeader.get('authorization') ?? '') ?? []
  const accountId = sessions.accountOf(token)
  if (!accountId) throw new ConnectError('sign in first', Code.Unauthenticated)
  return accountId
}
