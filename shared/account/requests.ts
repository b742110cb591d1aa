export type SignInProvider = 'google' | 'apple'

export interface AuthUser {
  id: string
  /** Empty when unknown, like the name and the address of the picture. */
  email: string
  displayName: string
  avatarUrl: string
  status: string
  /** Seconds since the Unix epoch, like the times below; null when not verified or not known. */
  emailVerifiedAt: number | null
  /** 0 when unknown. */
  createdAt: number
  updatedAt: number
}

export interface SignedIn {
  user: AuthUser
  /** When the access token ends, in seconds since the Unix epoch; 0 when unknown. */
  expiresAt: number
}

/** A session that ended without its holder's signing out. */
export interface LostSession {
  /** Empty when unknown. */
  email: string
  /** The account went, too, as its holder wanted. */
  isDeleted?: true
}

/** The provider's e-mail belongs to an account that has to be linked with the provider first. */
export interface LinkRequired {
  linkRequired: true
  email: string
  provider: string
}

export interface LinkedIdentity {
  provider: string
  email: string
}

export interface AccountSummary {
  storageUsedBytes: number
  storageLimitBytes: number
}

export type AppleLinkAnswer = { linked: true; provider: string } | { linked: false; reason: string }

export type ReauthRejection = 'wrong_credentials' | 'method_unavailable' | 'cancelled' | 'network' | 'unknown'
export type DeletionRejection = 'reauth_required' | 'not_supported' | 'network' | 'unknown'

type Done = { ok: true }

export interface SignInRequests {
  authGetSession: { input: void; result: SignedIn | null }
  /** Null while somebody is signed in, and after signing out. */
  authGetLostSession: { input: void; result: LostSession | null }
  authStartGoogleLogin: { input: void; result: SignedIn | LinkRequired }
  authStartAppleLogin: { input: void; result: SignedIn | LinkRequired }
  authCancelGoogleLogin: { input: void; result: Done }
  authCancelAppleLogin: { input: void; result: Done }
  authLogOut: { input: void; result: Done }
  authStartAppleLink: { input: void; result: AppleLinkAnswer }
  authListLinkedIdentities: { input: void; result: LinkedIdentity[] }
  accountGetSummary: { input: void; result: AccountSummary | null }
  accountDeletionVerifyIdentity: {
    input: { provider: SignInProvider }
    result: { status: 'verified' } | { status: 'rejected'; code: ReauthRejection }
  }
  accountDeletionRequest: {
    input: void
    result: { status: 'accepted' } | { status: 'rejected'; code: DeletionRejection }
  }
}
