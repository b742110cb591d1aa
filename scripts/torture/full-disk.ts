import { spawnSync } from 'node:child_process'
import { closeSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { LiveChapterBody } from '../../main/novel/index.ts'
import { Ledger } from './ledger.ts'
import { Victim } from './victim-process.ts'
import { Typist } from './writers.ts'

const DISK_SIZE = '64m'

/**
 * Lets the disk run full while an author types. The next key is refused by the one code that tells an editor to
 * stop, and whatever was saved before is there after a restart. Answers false where no small disk can be made.
 */
export async function proveThatAFullDiskIsTold(script: string): Promise<boolean> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const mounted = spawnSync('mount', ['-t', 'tmpfs', '-o', `size=${DISK_SIZE}`, 'tmpfs', folder])
  if (mounted.status !== 0) {
    rmSync(folder, { recursive: true })
    return false
  }
  const ledger = new Ledger()
  let victim: Victim | undefined
  try {
    victim = await Victim.start(script, folder)
    const { id: projectId } = await victim.request('1', 'projectCreate', {
      title: 'Tides',
      language: 'en-US',
    })
    const { id: chapterId } = await victim.request('1', 'chapterCreate', { projectId })
    const typist = await Typist.sitDown(victim, ledger, chapterId, '1')
    for (let key = 0; key < 50; key++) typist.pressKey()
    await typist.saved()
    const ballast = join(folder, 'ballast')
    fill(ballast)
    typist.pressKey()
    const refusal = await typist.saved().then(
      () => 'nothing',
      ({ code, details }: { code?: string; details?: { storage?: string } }) => `${code} ${details?.storage}`,
    )
    if (refusal !== 'CHAPTER_RECOVERY_REQUIRED full')
      throw new Error(`A full disk was answered with ${refusal}`)
    await victim.kill()
    rmSync(ballast)
    victim = await Victim.start(script, folder)
    const { plainText } = await victim.tell<LiveChapterBody>({ read: chapterId })
    const faults = ledger.faultsOf(plainText)
    if (faults.length > 0) throw new Error(`The text is another one:\n${faults.join('\n')}`)
    return true
  } finally {
    await victim?.kill()
    spawnSync('umount', [folder])
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Writes until not one byte more fits. */
function fill(path: string): void {
  const file = openSync(path, 'w')
  try {
    for (let size = 1 << 20; size > 0;) {
      try {
        writeSync(file, Buffer.alloc(size))
      } catch {
        size >>= 1
      }
    }
  } finally {
    closeSync(file)
  }
}
