/*
 * Lets two processes write in one chapter through a shared test cloud, each on its own database,
 * and kills them in turn. The writers report by message what they saved and what they delete, and
 * those reports are the measure for the texts at the end. This process opens the databases itself
 * only before the first writer starts and after the last one is dead.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { TestCloud } from '../../backend/test-cloud.ts'
import { createChapter, createProject } from '../../main/novel/index.ts'
import { type SignedInAccount, SyncedComputer } from '../../main/sync/synced-computer.ts'
import type { Said, SyncedWriterJob } from './synced-writer.ts'
import { chance } from './writers.ts'

const LONGEST_ROUND_MS = 400

/**
 * Kills one of two computers after the other while both write in the same chapter and sync. In the end both have every word
 * that was saved and not deleted, once. Answers how many those are.
 */
export async function proveThatKilledSyncLosesNothing(script: string, kills: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const cloud = await TestCloud.start()
  const { userId, accessToken, backend } = cloud
  // Reaches each writer as JSON in an argument, so it has to be plain data.
  const account: SignedInAccount = { userId, accessToken, backend: { addresses: backend.addresses } }
  const paths = ['a', 'b'].map((name) => join(folder, `${name}.sqlite`))
  // Makes new computers at each call, because settle closes those that it is given.
  const open = () => paths.map((path) => new SyncedComputer(account, path))
  const saved = new Set<string>()
  const deleted = new Set<string>()
  try {
    const chapterId = await begin(open())
    const start = async (index: number) => {
      const job: SyncedWriterJob = { account, databasePath: paths[index]!, chapterId, name: 'ab'[index]! }
      const writer = fork(script, [JSON.stringify(job)])
      writer.on('message', (said: Said) => {
        if ('saved' in said) saved.add(said.saved)
        else for (const word of said.deletes) deleted.add(word)
      })
      // Whichever comes first: a report shows that the writer is at work, an exit that it never
      // got there. Without the exit, a failed start would be waited for without end.
      await Promise.race([once(writer, 'message'), once(writer, 'exit')])
      if (writer.exitCode !== null) throw new Error('A writer ended by itself.')
      return writer
    }
    const writers = await Promise.all(paths.map((_, index) => start(index)))
    for (let kill = 0; kill < kills; kill++) {
      await delay(chance(LONGEST_ROUND_MS))
      // Even rounds kill a, odd ones b, while the other goes on writing.
      const victim = kill % 2
      writers[victim]!.kill('SIGKILL')
      // The old process has to be gone before its successor opens the same database.
      await once(writers[victim]!, 'exit')
      writers[victim] = await start(victim)
    }
    for (const writer of writers) {
      writer.kill('SIGKILL')
      await once(writer, 'exit')
    }
    const texts = await settle(open(), chapterId)
    // A word named in a deletion is not looked for, whether or not the kill came before it was
    // gone.
    const expected = [...saved].filter((word) => !deleted.has(word))
    for (const text of texts) {
      // A word that stands there once cuts the text into two pieces; one piece means that it is
      // lost, three that it is there twice.
      const wrong = expected.find((word) => text.split(word).length !== 2)
      if (wrong) throw new Error(`"${wrong}" stands there ${text.split(wrong).length - 1} times.`)
      // Also finds a difference in words that are not expected, such as one deleted on a single
      // computer.
      if (text !== texts[0]) throw new Error('The computers end with different texts.')
    }
    return expected.length
  } finally {
    await cloud.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** One chapter that both computers have. */
async function begin(computers: readonly SyncedComputer[]): Promise<string> {
  const [first] = computers
  const projectId = await first!.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  const chapterId = await first!.do((db) => createChapter(db, { projectId }).id)
  await settle(computers, chapterId)
  return chapterId
}

async function settle(computers: readonly SyncedComputer[], chapterId: string): Promise<string[]> {
  // One round is too few: a syncs first, so a word that only b has can reach a in the second round
  // at the earliest.
  for (let round = 0; round < 4; round++) {
    for (const computer of computers) {
      await computer.syncRows()
      await computer.syncTexts()
    }
  }
  const texts = []
  for (const computer of computers) {
    texts.push(await computer.read(chapterId))
    computer.documents.dispose()
    computer.db.close()
  }
  return texts
}
