/*
 * Moves a session between three shapes: the backend's message, the `AuthSession` held in memory
 * and the flat record meant for disk. A new session enters through `sessionFromProto` and goes out
 * through `toStoredTokens`; a value read back is checked by `isStoredSessionTokens` before
 * `fromStoredTokens` can rebuild it. `expiresAt` keeps the backend's unit in all three.
 */
import { z } from 'zod'
import type { Session } from '../../../../proto/index.ts'
import type { AuthUser } from '../../../../shared/account/requests.ts'

export interface AuthSession {
  accessToken: string
  refreshToken: string
  /** As the backend gives it; `expiresAtMs` turns it into our own time. */
  expiresAt: number
  user: AuthUser
}

/**
 * Empty tokens are refused, while the user's fields may be empty strings.
 */
const storedSessionTokens = z.object({
  accessToken: z.string().min(1),
  refreshToken: z.string().min(1),
  expiresAt: z.number(),
  userId: z.string(),
  userEmail: z.string(),
  userDisplayName: z.string(),
  userAvatarUrl: z.string(),
})

/** What the token file keeps of a session, in this order. */
export type StoredSessionTokens = z.infer<typeof storedSessionTokens>

export function isStoredSessionTokens(value: unknown): value is StoredSessionTokens {
  return storedSessionTokens.safeParse(value).success
}

export function toStoredTokens({
  accessToken,
  refreshToken,
  expiresAt,
  user,
}: AuthSession): StoredSessionTokens {
  return {
    accessToken,
    refreshToken,
    expiresAt,
    userId: user.id,
    userEmail: user.email,
    userDisplayName: user.displayName,
    userAvatarUrl: user.avatarUrl,
  }
}

/**
 * The record lacks the status, the verification and both times, so they come back as fixed values
 * that say nothing about the account.
 */
export function fromStoredTokens(stored: StoredSessionTokens): AuthSession {
  return {
    accessToken: stored.accessToken,
    refreshToken: stored.refreshToken,
    expiresAt: stored.expiresAt,
    user: {
      id: stored.userId,
      email: stored.userEmail,
      displayName: stored.userDisplayName,
      avatarUrl: stored.userAvatarUrl,
      status: 'active',
      emailVerifiedAt: null,
      createdAt: 0,
      updatedAt: 0,
    },
  }
}

/**
 * Without a user the session still comes about, with an empty id. An absent or zero
 * `emailVerifiedAt` becomes null, because `Number(undefined)` is NaN and `||` drops both.
 */
export function sessionFromProto({ accessToken, refreshToken, expiresAt, user }: Session): AuthSession {
  return {
    accessToken,
    refreshToken,
    expiresAt: Number(expiresAt),
    user: {
      id: user?.id ?? '',
      email: user?.email ?? '',
      displayName: user?.displayName ?? '',
      avatarUrl: user?.avatarUrl ?? '',
      status: user?.status || 'active',
      emailVerifiedAt: Number(user?.emailVerifiedAt) || null,
      createdAt: Number(user?.createdAt ?? 0),
      updatedAt: Number(user?.updatedAt ?? 0),
    },
  }
}

/** The backend counts seconds; 0 means unknown and stays 0. */
export function expiresAtMs(expiresAt: number): number {
  return expiresAt * 1000
}
