/*
 * Answers the identity calls of the program by joining browser flows, sessions and the account
 * tables. A sign-in or a confirmation takes two calls: `begin` hands out the page's address and a
 * state, and once the browser has answered, `redeem` trades the code for an account id. Deletion
 * adds a third, in which the receipt from the confirmation is spent. Receipts live in memory only,
 * so a restart between the last two steps means confirming again.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect'
import type { Database } from 'better-sqlite3'
import { IdentityService } from '../../proto/index.ts'
import { REAUTH_RECEIPT_MS, STORAGE_LIMIT_BYTES } from '../limits.ts'
import { deleteAccount, findAccount, isDeletionDone, listIdentities } from './accounts.ts'
import type { BrowserFlow, BrowserFlows } from './browser-flows.ts'
import { callerOf } from './caller.ts'
import { newSecret } from './secrets.ts'
import type { Sessions, SessionTokens } from './sessions.ts'

interface IdentityParts {
  db: Database
  /**
   * In whole bytes, since `BigInt` throws on a fraction.
   */
  storedBytes: (accountId: string) => number
  sessions: Sessions
  /**
   * Must be the same instance that the page answers on, or no code would be found here.
   */
  flows: BrowserFlows
  /**
   * Milliseconds since the Unix epoch.
   */
  now: () => number
  /** Everything that the account keeps here. */
  removeFiles: (accountId: string) => void
  /** The address of the page where the browser answers a flow. */
  pageOf: (flow: BrowserFlow) => string
}

export function serveIdentity(router: ConnectRouter, parts: IdentityParts): void {
  const { db, storedBytes, sessions, flows, now, removeFiles, pageOf } = parts
  /** Proofs that an account's holder was there, each good for one account and a short time. */
  const receipts = new Map<string, { accountId: string; endsAt: number }>()

  function begin(way: WayBack, wanted: Omit<Parameters<BrowserFlows['begin']>[0], 'returnTo'>) {
    // A link needs no challenge, because its deep link carries no code to exchange.
    if (!wanted.codeChallenge && wanted.purpose !== 'link') {
      throw new ConnectError('a code challenge is required', Code.InvalidArgument)
    }
    // `returnAddress` runs first, so a refused address leaves no flow behind.
    const flow = flows.begin({ ...wanted, returnTo: returnAddress(way) })
    return { authUrl: pageOf(flow), state: flow.state }
  }

  // Gives one message for every cause, so the caller does not learn which value was wrong. After a
  // failed attempt with a known state and an issued code, the program has to begin a new flow.
  function redeem(request: Parameters<BrowserFlows['redeem']>[0], purpose: BrowserFlow['purpose']): string {
    const accountId = flows.redeem(request, purpose)
    if (!accountId) throw new ConnectError('the code is unknown, used or expired', Code.PermissionDenied)
    return accountId
  }

  // Reads the account afresh each time, so a renewed session shows the current row.
  function sessionMessage(tokens: SessionTokens) {
    const account = findAccount(db, tokens.accountId)
    if (!account) throw new ConnectError('the account is gone', Code.Unauthenticated)
    return {
      session: {
        accessToken: tokens.accessToken,
        refreshToken: tokens.refreshToken,
        expiresAt: BigInt(tokens.expiresAt),
        user: {
          id: account.id,
          email: account.email,
          displayName: account.displayName,
          status: 'active',
          createdAt: BigInt(account.createdAt),
          updatedAt: BigInt(account.createdAt),
        },
      },
    }
  }

  router.service(IdentityService, {
    startDesktopGoogleLogin: ({ codeChallenge, ...way }) =>
      begin(way, { purpose: 'sign-in', provider: 'google', codeChallenge }),

    // Passes on the mode alone, so 'loopback' is refused here for want of an address.
    startDesktopAppleLogin: ({ redirectMode, codeChallenge }) =>
      begin({ redirectMode }, { purpose: 'sign-in', provider: 'apple', codeChallenge }),

    exchangeDesktopLoginCode(request) {
      const accountId = redeem(request, 'sign-in')
      // The account may have been deleted between the browser's answer and this call, and a
      // session row cannot exist without its account.
      if (!findAccount(db, accountId)) throw new ConnectError('the account is gone', Code.NotFound)
      return sessionMessage(
        sessions.begin(accountId, { label: request.deviceLabel, platform: request.platform }),
      )
    },

    refreshSession({ refreshToken }) {
      const tokens = sessions.refresh(refreshToken)
      if (!tokens) throw new ConnectError('the refresh token is refused', Code.Unauthenticated)
      return sessionMessage(tokens)
    },

    // Asks for the refresh token only, so signing out also works once the access token has
    // expired.
    logout({ refreshToken }) {
      sessions.revoke(refreshToken)
      return {}
    },

    startAppleLink({ redirectMode }, context) {
      // The access token fixes the account here, before the browser opens; the page only adds an
      // identity to it.
      const accountId = callerOf(sessions, context)
      return begin({ redirectMode }, { purpose: 'link', provider: 'apple', accountId, codeChallenge: '' })
    },

    listLinkedIdentities: (_, context) => ({ identities: listIdentities(db, callerOf(sessions, context)) }),

    getAccountSummary(_, context) {
      const storageUsedBytes = BigInt(storedBytes(callerOf(sessions, context)))
      return { summary: { storageUsedBytes, storageLimitBytes: BigInt(STORAGE_LIMIT_BYTES) } }
    },

    beginDeletionReauth({ provider, codeChallenge, ...way }, context) {
      const accountId = callerOf(sessions, context)
      // The requested provider is accepted only if it is linked to this account, so nobody is sent
      // to a page they could not confirm on.
      const identity = listIdentities(db, accountId).find((linked) => linked.provider === provider)
      if (!identity) throw new ConnectError('the account has no such identity', Code.FailedPrecondition)
      return begin(way, {
        purpose: 'confirm-deletion',
        provider: identity.provider,
        accountId,
        codeChallenge,
      })
    },

    completeDeletionReauth(request, context) {
      // Before the code is used up: a caller whose token has just expired tries again with a new one.
      const caller = callerOf(sessions, context)
      const accountId = redeem(request, 'confirm-deletion')
      // The code names the account chosen in the browser, which may differ from the one that is
      // signed in. The code is used up either way.
      if (accountId !== caller) {
        throw new ConnectError('somebody else confirmed', Code.PermissionDenied)
      }
      const reauthReceipt = newSecret()
      receipts.set(reauthReceipt, { accountId, endsAt: now() + REAUTH_RECEIPT_MS })
      return { reauthReceipt }
    },

    requestAccountDeletion({ reauthReceipt, idempotencyKey }, context) {
      // The first request ended the caller's session, so its repetition could not prove itself any more.
      if (isDeletionDone(db, idempotencyKey)) return {}
      const accountId = callerOf(sessions, context)
      const receipt = receipts.get(reauthReceipt)
      // An unknown receipt fails the first comparison, because undefined equals no account id. A
      // receipt ends exactly at `endsAt`, not after it.
      if (receipt?.accountId !== accountId || receipt.endsAt <= now()) {
        throw new ConnectError('confirm who you are first', Code.PermissionDenied)
      }
      if (!idempotencyKey) throw new ConnectError('an idempotency key is required', Code.InvalidArgument)
      // Removes the account and records the key in one transaction, so a repeated request finds
      // the key whenever the account is gone.
      deleteAccount(db, accountId, idempotencyKey, now())
      removeFiles(accountId)
      receipts.delete(reauthReceipt)
      return {}
    },
  })
}

/**
 * `loopbackRedirectUri` counts only in the mode 'loopback'.
 */
interface WayBack {
  redirectMode: string
  loopbackRedirectUri?: string
}

/** Codes go to the program's own links or to this computer, and nowhere else. */
function returnAddress({ redirectMode, loopbackRedirectUri = '' }: WayBack): string {
  if (redirectMode === 'custom-scheme') return 'larkspindle://auth/callback'
  const isOurs = /^http:\/\/(127\.0\.0\.1|\[::1\]|localhost):\d+\/[\w/-]*$/.test(loopbackRedirectUri)
  if (redirectMode === 'loopback' && isOurs) return loopbackRedirectUri
  throw new ConnectError('the answer cannot go there', Code.InvalidArgument)
}
