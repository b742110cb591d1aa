import { setTimeout as delay } from 'node:timers/promises'
import { type SignedInAccount, SyncedComputer } from '../../main/sync/synced-computer.ts'
import { bodyOf, nodesOf, textOfBlock } from '../../shared/document/index.ts'
import { chance } from './writers.ts'

export interface SyncedWriterJob {
  account: SignedInAccount
  databasePath: string
  chapterId: string
  /** Begins each of its words, and so no other's. */
  name: string
}

/** What a writer says: a word that is saved, or those that it is about to delete. */
export type Said = { saved: string } | { deletes: string[] }

/** A computer that writes in one chapter and syncs without a pause, until it is killed. */
const job = JSON.parse(process.argv[2]!) as SyncedWriterJob
const computer = new SyncedComputer(job.account, job.databasePath)
const say = (said: Said) => process.send!(said)

async function write(): Promise<never> {
  for (;;) {
    let saved: string | undefined
    await computer.edit(job.chapterId, (editor) => {
      const blocks = nodesOf(bodyOf(editor.doc)).flatMap((node) =>
        node.kind === 'block' ? [node.block] : [],
      )
      const at = chance(Math.max(1, blocks.length))
      if (blocks.length > 5 && chance(10) === 0) {
        say({ deletes: textOfBlock(blocks[at]!).match(/<\w+>/g) ?? [] })
        return editor.remove(at)
      }
      saved = `<${job.name}${crypto.randomUUID().slice(0, 8)}>`
      return chance(3) === 0 ? editor.write(saved, at) : editor.insert(at, chance(50), saved)
    })
    if (saved) say({ saved })
    await delay(chance(20))
  }
}

async function sync(): Promise<never> {
  for (;;) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}

await Promise.race([write(), sync()])
