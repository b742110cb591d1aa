import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import type { Database } from 'better-sqlite3'
import { inFreshContext } from '../fresh-context.ts'

const TAKEN = 'taken'
const ANSWER_LIMIT_MS = 10_000

/**
 * True for the only program on this data folder; a later one answers false, once the first has taken its
 * arguments. A first one that is just ending refuses them, and the later one waits to take its place. The lock
 * of a database file decides, because the system lets go of it whatever ends the program; only its holder
 * touches the socket, so a socket that was left behind can be replaced without a race.
 */
export async function becomeOnlyInstance(
  folder: string,
  args: readonly string[],
  onLaterStart: (args: string[]) => boolean,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const addresses = addressesFor(resolve(folder))
  const startedAt = performance.now()
  while (performance.now() - startedAt < ANSWER_LIMIT_MS) {
    if (await takeLock(folder)) {
      await listenAtFirst(addresses, onLaterStart)
      return true
    }
    for (const address of addresses) if (await handOver(address, args)) return false
    await wait(50) // the first one is just starting, or just ending
  }
  throw new Error('The program is running already, and does not answer')
}

// Held until the process ends.
const locks: Database[] = []

async function takeLock(folder: string): Promise<boolean> {
  // Loaded only here: a host without this guard needs no database.
  const { default: DatabaseFile } = await import('better-sqlite3')
  // What has become of the first file, every start sees alike, so all of them go on to the second.
  for (const name of ['instance.lock', 'instance-2.lock']) {
    let lock: Database | undefined
    try {
      lock = new DatabaseFile(join(folder, name), { timeout: 0 })
      lock.exec('BEGIN EXCLUSIVE')
      locks.push(lock)
      return true
    } catch (error) {
      lock?.close()
      const code = error instanceof DatabaseFile.SqliteError ? error.code : ''
      if (code.startsWith('SQLITE_BUSY')) return false
      const isSpoilt = /^SQLITE_(?:NOTADB|CORRUPT)/.test(code) || isFolder(join(folder, name))
      if (!isSpoilt) throw error
    }
  }
  throw new Error('Its lock files are damaged')
}

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() === true

/**
 * Not every disk knows sockets, and something else may be in the way. Without any, later starts cannot hand over
 * what they were given, but the author can write.
 */
async function listenAtFirst(
  addresses: readonly string[],
  onLaterStart: (args: string[]) => boolean,
): Promise<void> {
  for (const address of addresses) {
    try {
      return await listen(address, onLaterStart)
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : error
      console.error(`[desktop] Later starts cannot be heard at ${address}: ${String(code)}`)
    }
  }
}

async function listen(address: string, onLaterStart: (args: string[]) => boolean): Promise<void> {
  if (process.platform !== 'win32') rmSync(address, { force: true })
  await inFreshContext(
    () =>
      new Promise<void>((listening, reject) => {
        const server = createServer({ allowHalfOpen: true }, (socket) => {
          let sent = ''
          socket.setEncoding('utf8')
          socket.on('error', () => {}) // the other program went away
          socket.on('data', (part) => (sent += String(part)))
          socket.on('end', () => {
            const args = readArgs(sent)
            socket.end(args && onLaterStart(args) ? TAKEN : '')
          })
        })
        server.once('error', reject)
        server.listen(address, listening)
        server.unref()
      }),
  )
}

function readArgs(sent: string): string[] | undefined {
  try {
    const args: unknown = JSON.parse(sent)
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : undefined
  } catch {
    return undefined // not one of ours
  }
}

async function handOver(address: string, args: readonly string[]): Promise<boolean> {
  const socket = connect({ path: address, allowHalfOpen: true })
  socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy())
  socket.end(JSON.stringify(args))
  return text(socket).then(
    (answer) => answer === TAKEN,
    () => false,
  )
}

function addressesFor(folder: string): string[] {
  const short = `larkspindle-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return [`\\\\.\\pipe\\${short}`]
  const inFolder = join(folder, 'instance.sock')
  const elsewhere = join(tmpdir(), `${short}.sock`)
  // The system cuts the address of a socket at about a hundred bytes.
  return Buffer.byteLength(inFolder) < 100 ? [inFolder, elsewhere] : [elsewhere]
}
