// `npm run diagnostics`: what the requests of the latest runs took and how they ended, also while the program runs.

import { existsSync, readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import Database from 'better-sqlite3'
import { configureDataProfile, resolveLocalDataPaths } from '../../runtime/index.ts'
import { DiagnosticArchive } from './archive.ts'
import { repeatsBorrowedWords } from './borrowed-words.ts'
import { DiagnosticCaptureControl } from './control.ts'
import { DIAGNOSTIC_LIMITS } from './limits.ts'

const USAGE = `npm run diagnostics                                  lists the latest runs
npm run diagnostics -- read <run>                    prints what is known of one
npm run diagnostics -- export <run> <file>           writes it to a new file
npm run diagnostics -- record <conversation> [min]   also keeps what is said there, for 20 minutes at most
npm run diagnostics -- stop                          ends the recording
--data-dir=<folder> names another profile.`

const MINUTE_MS = 60_000
/**
 * The length of a recording when none is typed. The control refuses a longer one.
 */
const MOST_MINUTES = DIAGNOSTIC_LIMITS.maxDurationMs / MINUTE_MS

/** What can be mended by another command; its message says how. */
class CommandError extends Error {}

interface Account {
  archive: DiagnosticArchive
  control: DiagnosticCaptureControl
  /** Read-only: the program may be at work on it. Absent where it is damaged, or older than the program. */
  database: Database.Database | undefined
}

interface Conversation {
  account: Account
  id: string
  title: string
  updatedAt: number
}

/** npm runs scripts in the project's folder, but a name is meant where it was typed. */
const pathOf = (typed: string) => resolve(process.env.INIT_CWD ?? '', typed)
/**
 * The Swedish locale writes a date as `2024-05-01 13:45:10`; the first 16 characters leave out the
 * seconds.
 */
const dateOf = (time: number) => new Date(time).toLocaleString('sv-SE').slice(0, 16)
/** So much of an id is enough to tell it from the others. */
const shortId = (id: string) => id.slice(-8)

/**
 * Helper conversations, which have a parent, and revoked ones are left out. `openDatabase` also
 * runs this as a trial, so a database that lacks one of these columns is found out at the start.
 */
const CONVERSATIONS = `
  SELECT id, title, updated_at AS updatedAt FROM ai_assistant_sessions
  WHERE parent_session_id IS NULL AND revoked_at IS NULL ORDER BY updated_at DESC`

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { 'data-dir': { type: 'string' }, help: { type: 'boolean' } },
})
/**
 * What the second and third word mean depends on the command: a run and a file for `export`, a
 * conversation and minutes for `record`.
 */
const [command = 'list', name = '', more = ''] = positionals
const folder = values['data-dir']
const profile = configureDataProfile(false, folder && pathOf(folder))
/**
 * Has to stay below `CONVERSATIONS`: opening a database uses that constant, and before its
 * definition the access would throw, which `openDatabase` would report as a database that can't be
 * read.
 */
const accounts = accountsOf(join(resolveLocalDataPaths(profile, null).appDataRoot, 'accounts'))
try {
  console.log(await answer())
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  // Sets the code without ending the process, so that the databases are still closed below.
  process.exitCode = 1
} finally {
  for (const { database } of accounts) database?.close()
}

async function answer(): Promise<string> {
  if (values.help) return USAGE
  if (command === 'list') return list()
  if (command === 'stop') {
    // No conversation is named, so the recording of every account ends. Where there is none,
    // removing the file does nothing.
    for (const { control } of accounts) await control.disable()
    return 'Nothing is recorded any longer.'
  }
  if (!name) throw new CommandError(USAGE)
  // Minutes may be a fraction: 0.5 becomes 30000 ms. A word that is no number becomes NaN, which
  // `enable` refuses.
  if (command === 'record') return record(conversationCalled(name), more ? Number(more) : MOST_MINUTES)
  if (command !== 'read' && command !== 'export') throw new CommandError(USAGE)
  const { account, id } = await runCalled(name)
  if (command === 'read') return JSON.stringify(await account.archive.read(id), null, 2)
  // Comes after the run was looked up, so an unknown run is reported before a missing file name.
  if (!more) throw new CommandError(USAGE)
  await account.archive.exportTo(id, pathOf(more))
  return `${pathOf(more)} was written. It stays when the program's data is cleared.`
}

/**
 * A folder counts as an account only if it holds `app.sqlite`. Without the root there are no
 * accounts, and the list says that no run was looked at.
 */
function accountsOf(root: string): Account[] {
  const folders = existsSync(root) ? readdirSync(root).map((account) => join(root, account)) : []
  return folders
    .filter((account) => existsSync(join(account, 'app.sqlite')))
    .map((account) => {
      const paths = { logsPath: join(account, 'logs') }
      return {
        archive: new DiagnosticArchive(paths),
        control: new DiagnosticCaptureControl(paths),
        database: openDatabase(join(account, 'app.sqlite')),
      }
    })
}

/**
 * Reports a failure and returns undefined instead of throwing, so one bad database doesn't hide
 * the other accounts. The captures of its account can still be listed and read, as they are files.
 */
function openDatabase(path: string): Database.Database | undefined {
  let database: Database.Database | undefined
  try {
    database = new Database(path, { readonly: true })
    database.prepare(CONVERSATIONS).get()
    return database
  } catch (error) {
    // Opening may have worked and only the trial query failed; then the handle has to be closed
    // here, since the caller never gets it.
    database?.close()
    const reason = error instanceof Error ? error.message : String(error)
    console.error(`The conversations of one account are left out (${reason}): ${path}`)
    return undefined
  }
}

async function list(): Promise<string> {
  const lines: string[] = []
  for (const { archive, database } of accounts) {
    for (const { id } of await archive.list()) {
      // A capture may vanish between listing and reading, or hold something else than a capture.
      // It then gets a line of its own, and the list goes on.
      const artifact = await archive.read(id).catch(() => undefined)
      if (!artifact) {
        lines.push(`${shortId(id)}  (can't be read)`)
        continue
      }
      const { identity, startedAt, requests, fidelity } = artifact
      // The title is the parent's where the run belongs to a helper conversation, so that it shows
      // under the name that the author knows.
      const run = database
        ?.prepare(
          `SELECT coalesce(p.title, s.title) AS title, r.status, r.error_code AS errorCode
           FROM ai_assistant_runs r JOIN ai_assistant_sessions s ON s.id = r.session_id
             LEFT JOIN ai_assistant_sessions p ON p.id = s.parent_session_id WHERE r.id = ?`,
        )
        .get(identity.runId) as { title: string; status: string; errorCode: string | null } | undefined
      // A run without a row is called deleted only if the database could be opened; without one
      // nothing is said of its state. Empty facts are filtered out when the line is put together.
      const facts = [
        run ? [run.status, run.errorCode].filter(Boolean).join(' ') : database && 'deleted',
        identity.modelId,
        `${requests.length} ${requests.length === 1 ? 'request' : 'requests'}`,
        ...(fidelity === 'redacted' ? ['with texts'] : []),
      ]
      lines.push(
        `${shortId(id)}  ${dateOf(startedAt)}  ${run?.title ?? ''}  (${facts.filter(Boolean).join(', ')})`,
      )
    }
  }
  return lines.join('\n') || 'No run has been looked at yet.'
}

/**
 * Takes the short id that `list` prints, and returns the full one, which the archive needs. The
 * first match among the accounts wins.
 */
async function runCalled(typed: string): Promise<{ account: Account; id: string }> {
  for (const account of accounts) {
    const known = (await account.archive.list()).find(({ id }) => shortId(id) === typed)
    if (known) return { account, id: known.id }
  }
  throw new CommandError(`There is no run "${typed}". \`npm run diagnostics\` lists them.`)
}

/**
 * Searches all accounts that have a database, by short id or by title without the spaces around
 * it. Several matches are an error that lists their ids, so no conversation is recorded by a
 * guess.
 */
function conversationCalled(typed: string): Conversation {
  const conversations = accounts.flatMap((account) => {
    const found = (account.database?.prepare(CONVERSATIONS).all() ?? []) as Omit<Conversation, 'account'>[]
    return found.map((conversation) => ({ ...conversation, account }))
  })
  const isMeant = ({ id, title }: Conversation) => shortId(id) === typed || title.trim() === typed.trim()
  const [found, ...others] = conversations.filter(isMeant)
  if (found && !others.length) return found
  if (!found) throw new CommandError(`There is no conversation "${typed}".`)
  const lines = [found, ...others].map(({ id, updatedAt }) => `${shortId(id)}  ${dateOf(updatedAt)}`)
  throw new CommandError(`Several are called "${typed}". Name one by its id:\n${lines.join('\n')}`)
}

/**
 * Checks for borrowed words before the lease is written, so a refused conversation leaves a
 * running recording as it was.
 */
async function record({ account, id, title }: Conversation, minutes: number): Promise<string> {
  if (account.database && repeatsBorrowedWords(account.database, id))
    throw new CommandError(
      `"${title}" can't be recorded: a book or a page of the web was read there, and what follows repeats it. Ask the same in a new conversation, and record that.`,
    )
  // Only writes the lease file, which the running program reads by itself. There is one such file
  // for an account, so a new recording replaces the one before. Helpers of the conversation are
  // included.
  const { expiresAt } = await account.control.enable({
    sessionId: id,
    durationMs: minutes * MINUTE_MS,
    includeChildren: true,
  })
  return `What is said in "${title}" is recorded until ${dateOf(expiresAt)}, or until it reads a book or a page of the web.`
}
