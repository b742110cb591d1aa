import type { Database } from 'better-sqlite3'
import { ACCESS_TOKEN_SECONDS, SESSION_IDLE_SECONDS } from '../limits.ts'
import { digest, isSameSecret, newSecret, sign } from './secrets.ts'

/**
 * A session is one device's sign-in. Its access tokens are signed, not stored: they hold until they expire
 * or the session ends. Its refresh token is good for one refresh.
 */
export interface SessionTokens {
  accountId: string
  accessToken: string
  refreshToken: string
  /** Seconds since the Unix epoch. */
  expiresAt: number
}

export interface Device {
  label: string
  platform: string
}

export class Sessions {
  readonly #db: Database
  readonly #now: () => number
  readonly #accessTokenSeconds: number

  constructor(db: Database, now: () => number, accessTokenSeconds = ACCESS_TOKEN_SECONDS) {
    this.#db = db
    this.#now = now
    this.#accessTokenSeconds = accessTokenSeconds
  }

  begin(accountId: string, device: Device): SessionTokens {
    const id = newSecret()
    const signingKey = newSecret()
    const refreshSecret = newSecret()
    this.#db
      .prepare('DELETE FROM sessions WHERE refreshed_at < ?')
      .run(this.#seconds() - SESSION_IDLE_SECONDS)
    this.#db
      .prepare(
        `INSERT INTO sessions (id, account_id, device_label, platform, signing_key, refresh_hash, refreshed_at)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(id, accountId, device.label, device.platform, signingKey, digest(refreshSecret), this.#seconds())
    return this.#tokens({ id, account_id: accountId, signing_key: signingKey }, refreshSecret)
  }

  /**
   * Answers undefined when the token is refused. The token before the current one still counts, because the
   * answer that carried its successor may never have arrived; any older one was copied, and ends the session
   * for whoever holds it.
   */
  refresh(refreshToken: string): SessionTokens | undefined {
    return this.#db
      .transaction(() => {
        const { session, secret } = this.#find(refreshToken)
        if (!session) return undefined
        const presented = digest(secret)
        const isKnown =
          presented.equals(session.refresh_hash) || session.previous_refresh_hash?.equals(presented)
        if (!isKnown || session.refreshed_at < this.#seconds() - SESSION_IDLE_SECONDS) {
          this.#end(session.id)
          return undefined
        }
        const next = newSecret()
        this.#db
          .prepare(
            'UPDATE sessions SET refresh_hash = ?, previous_refresh_hash = ?, refreshed_at = ? WHERE id = ?',
          )
          .run(digest(next), presented, this.#seconds(), session.id)
        return this.#tokens(session, next)
      })
      .immediate()
  }

  /** Ends the session of this refresh token, of whatever age. One that has ended already is no failure. */
  revoke(refreshToken: string): void {
    const { session } = this.#find(refreshToken)
    if (session) this.#end(session.id)
  }

  /** The account that an access token speaks for. */
  accountOf(accessToken: string): string | undefined {
    const { session, secret } = this.#find(accessToken)
    const [expiresAt = '', signature = ''] = secret.split('.')
    if (!session || !isSameSecret(signature, sign(expiresAt, session.signing_key))) return undefined
    return Number(expiresAt) > this.#now() / 1000 ? session.account_id : undefined
  }

  #tokens(
    session: Pick<SessionRow, 'id' | 'account_id' | 'signing_key'>,
    refreshSecret: string,
  ): SessionTokens {
    const expiresAt = this.#seconds() + this.#accessTokenSeconds
    return {
      accountId: session.account_id,
      accessToken: `${session.id}.${expiresAt}.${sign(`${expiresAt}`, session.signing_key)}`,
      refreshToken: `${session.id}.${refreshSecret}`,
      expiresAt,
    }
  }

  /** Both kinds of token begin with their session's id. */
  #find(token: string): { session?: SessionRow; secret: string } {
    const dot = token.indexOf('.')
    const session = this.#db
      .prepare<[string], SessionRow>('SELECT * FROM sessions WHERE id = ?')
      .get(token.slice(0, Math.max(dot, 0)))
    return { session, secret: token.slice(dot + 1) }
  }

  #end(id: string): void {
    this.#db.prepare('DELETE FROM sessions WHERE id = ?').run(id)
  }

  #seconds(): number {
    return Math.floor(this.#now() / 1000)
  }
}

interface SessionRow {
  id: string
  account_id: string
  signing_key: string
  refresh_hash: Buffer
  previous_refresh_hash: Buffer | null
  refreshed_at: number
}
