// `npm run torture`: kills the program two hundred times while three writers are at work and as often while an answer
// streams, while two computers sync, and while their author decides between them, damages what it left on the disk, fills the disk, and counts the flushes behind each acknowledgement. A
// number changes how often it kills.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from './compile.mjs'
import { main, setUp } from './setup.mjs'

await main(async () => {
  setUp()
  const folder = join(import.meta.dirname, 'torture')
  const victim = await compile(join(folder, 'victim.ts'))
  const proofs = await import(pathToFileURL(await compile(join(folder, 'index.ts'))).href)
  const kills = Number(process.argv[2] ?? 200)

  const saved = await proofs.proveThatKillingLosesNothing(victim, kills)
  console.log(`Killed ${kills} times: all ${saved} characters that were saved are there, once.`)
  const shown = await proofs.proveThatKilledAnswersGoOn(victim, kills)
  console.log(
    `Killed ${kills} times while an answer streamed: all ${shown} characters that were shown are there, once.`,
  )
  const writer = await compile(join(folder, 'synced-writer.ts'))
  const synced = await proofs.proveThatKilledSyncLosesNothing(writer, kills)
  console.log(
    `Killed ${kills} times while two computers wrote in one chapter: all ${synced} words are on both, once.`,
  )
  const decider = await compile(join(folder, 'decider.ts'))
  const decided = await proofs.proveThatKilledDecisionsAreWhole(decider, kills)
  console.log(
    `Killed ${kills} times while its author decided between two texts: ${decided} decisions are whole.`,
  )
  const damaged = await proofs.proveThatDamageIsSetAside(victim, 500)
  console.log(`500 files, ${damaged} of them damaged: those are kept, the others are in the text.`)
  const isTold = await proofs.proveThatAFullDiskIsTold(victim)
  console.log(
    isTold
      ? 'Full disk: the author is told, and what was saved is there.'
      : 'Full disk: NOT PROVED, only root can make a small one.',
  )
  const counted = await proofs.countFlushes(victim, 200)
  console.log(
    counted
      ? `${counted.keys} keys were acknowledged after ${counted.flushes} flushes: of their files, the folder and the database.`
      : 'Flushes: NOT COUNTED, strace is missing.',
  )
})
