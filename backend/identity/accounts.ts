import type { Database } from 'better-sqlite3'
import { uuidOf } from './secrets.ts'

export type Provider = 'google' | 'apple'

export interface Account {
  id: string
  displayName: string
  /** Empty when the author gave none; otherwise no other account has it. */
  email: string
  createdAt: number
}

/** One way to sign in to an account. */
export interface Identity {
  provider: Provider
  email: string
}

export function listAccounts(db: Database): Account[] {
  return db
    .prepare<[], AccountRow>('SELECT * FROM accounts ORDER BY created_at, rowid')
    .all()
    .map(accountFromRow)
}

export function findAccount(db: Database, id: string): Account | undefined {
  const row = db.prepare<[string], AccountRow>('SELECT * FROM accounts WHERE id = ?').get(id)
  return row && accountFromRow(row)
}

export function listIdentities(db: Database, accountId: string): Identity[] {
  return db
    .prepare<[string], Identity>(
      'SELECT provider, email FROM identities WHERE account_id = ? ORDER BY provider DESC',
    )
    .all(accountId)
}

/**
 * Answers undefined when the e-mail belongs to another account. The program keeps an account's novels under its
 * id: should this list ever be lost, the same e-mail, or the same name without one, leads to them again.
 */
export function createAccount(
  db: Database,
  { displayName, email, provider }: { displayName: string; email: string; provider: Provider },
  now: number,
): Account | undefined {
  const owner = email ? `account:${email.toLowerCase()}` : `account named:${nameKeyOf(displayName)}`
  let id = uuidOf(owner)
  // Several authors may have one name. They find their novels again in the order in which they first came.
  for (let next = 2; !email && findAccount(db, id); next++) id = uuidOf(`${owner}:${next}`)
  const account = { id, displayName, email, createdAt: Math.floor(now / 1000) }
  return db
    .transaction(() => {
      if (email && isEmailTaken(db, provider, email)) return undefined
      db.prepare(
        `INSERT INTO accounts (id, display_name, email, created_at)
         VALUES (@id, @displayName, @email, @createdAt)`,
      ).run(account)
      linkIdentity(db, account.id, { provider, email })
      return account
    })
    .immediate()
}

/** Keyboards write one letter with its accent in two ways. */
const nameKeyOf = (name: string): string => name.normalize('NFKC').toLowerCase()

function isEmailTaken(db: Database, provider: Provider, email: string): boolean {
  const found = db
    .prepare(
      `SELECT 1 FROM accounts WHERE email = @email
       UNION ALL SELECT 1 FROM identities WHERE provider = @provider AND email = @email`,
    )
    .get({ provider, email })
  return found !== undefined
}

/** Answers false when the account has this provider already, or another account has this identity. */
export function linkIdentity(db: Database, accountId: string, { provider, email }: Identity): boolean {
  const { changes } = db
    .prepare('INSERT INTO identities (account_id, provider, email) VALUES (?, ?, ?) ON CONFLICT DO NOTHING')
    .run(accountId, provider, email)
  return changes > 0
}

/** Remembers the request, so that asking again with the same key succeeds. */
export function deleteAccount(db: Database, id: string, idempotencyKey: string, now: number): void {
  db.transaction(() => {
    db.prepare('DELETE FROM accounts WHERE id = ?').run(id)
    db.prepare('INSERT INTO deletions (idempotency_key, deleted_at) VALUES (?, ?)').run(
      idempotencyKey,
      Math.floor(now / 1000),
    )
  }).immediate()
}

export function isDeletionDone(db: Database, idempotencyKey: string): boolean {
  return db.prepare('SELECT 1 FROM deletions WHERE idempotency_key = ?').get(idempotencyKey) !== undefined
}

interface AccountRow {
  id: string
  display_name: string
  email: string
  created_at: number
}

function accountFromRow(row: AccountRow): Account {
  return { id: row.id, displayName: row.display_name, email: row.email, createdAt: row.created_at }
}
