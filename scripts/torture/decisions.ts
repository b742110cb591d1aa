/*
 * Runs a deciding process against one database file again and again, kills it with SIGKILL, and
 * reads from the tables whether any decision was left half done. Each round first fills up the
 * open conflicts, then starts the process, and counts once it is dead. The database file is all
 * that the rounds share, so each check also covers the decisions of the rounds before.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type Connection, LocalDatabase, systemEnv } from '../../main/runtime/index.ts'
import { bindVaultOwner, snapshotEntityPayload } from '../../main/sync/outbox/index.ts'
import { openConflict } from '../../main/sync/rows/conflicts.ts'
import { chance } from './writers.ts'

/** So many are open whenever somebody begins to decide. */
const OPEN = 100
const LONGEST_ROUND_MS = 80

/**
 * Kills the program while its author decides between texts of two computers. After each kill every conflict is decided whole,
 * with the old texts kept and the new one on its way, or still open. Answers how many were decided.
 */
export async function proveThatKilledDecisionsAreWhole(script: string, kills: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const path = join(folder, 'app.sqlite')
  // Opens the file for one transaction and closes it again, so this process holds no connection
  // while the author writes, and each check reads what a fresh start finds.
  const look = async <T>(task: (connection: Connection) => T): Promise<T> => {
    const database = new LocalDatabase(path)
    try {
      return await database.writeTransaction(task)
    } finally {
      database.close()
    }
  }
  let decided = 0
  try {
    await look((connection) => bindVaultOwner(connection, 'author'))
    for (let kill = 0; kill < kills; kill++) {
      await look(openSome)
      const author = fork(script, [path])
      // The first message follows a committed decision, so no kill comes before there is something
      // to check.
      await once(author, 'message')
      await delay(chance(LONGEST_ROUND_MS))
      author.kill('SIGKILL')
      // The author may have run out of conflicts and ended already; waiting then for a second exit
      // would hang for ever.
      if (author.exitCode === null && author.signalCode === null) await once(author, 'exit')
      // Replaces the number instead of adding to it, since the count covers all rounds: 30
      // decided, then 20 more, gives 50.
      decided = await look(countDecided)
    }
    return decided
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function openSome(connection: Connection): void {
  const open = connection.prepare('SELECT count(*) FROM sync_conflicts WHERE resolved_at IS NULL').pluck()
  // With 70 still open, 30 are added.
  for (let missing = OPEN - (open.get() as number); missing > 0; missing--) {
    const localId = systemEnv.uuid()
    connection
      .prepare('INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, 0, 0)')
      .run(localId, `mine ${localId}`)
    const mine = snapshotEntityPayload(connection, 'user_memories', localId)!
    const theirs = { ...mine, content: `theirs ${localId}` }
    openConflict(connection, { owner: 'author', table: 'user_memories', localId, mine, theirs }, systemEnv)
  }
}

function countDecided(connection: Connection): number {
  const memories = connection
    .prepare(
      `SELECT id, content,
         EXISTS (SELECT 1 FROM sync_conflicts WHERE entity_id = memory.id AND resolved_at IS NULL) AS isOpen,
         (SELECT count(*) FROM sync_recovery_entries WHERE source_id = memory.id) AS kept,
         (SELECT count(*) FROM sync_operations
          WHERE entity_id = memory.id AND payload_json ->> 'content' = memory.content) AS queued
       FROM user_memories AS memory`,
    )
    .all() as { id: string; content: string; isOpen: 0 | 1; kept: number; queued: number }[]
  for (const { id, content, isOpen, kept, queued } of memories) {
    // An open conflict keeps its own text, two old texts and nothing queued. A decided one has
    // both texts joined by a space, as the decider merges them, still two old texts, and one
    // operation with just that content.
    const [text, count, owed] = isOpen ? [`mine ${id}`, 2, 0] : [`mine ${id} theirs ${id}`, 2, 1]
    if (content !== text || kept !== count || queued !== owed)
      throw new Error(`A decision is half done: "${content}", ${kept} texts kept, ${queued} on their way.`)
  }
  return memories.filter(({ isOpen }) => !isOpen).length
}
