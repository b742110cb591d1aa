import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Ledger } from './ledger.ts'
import { Victim } from './victim-process.ts'
import { Typist } from './writers.ts'

/**
 * Counts how often the database was flushed while keys were saved one by one: each acknowledgement stands for at
 * least one flush of its own. Answers flushes and keys, or nothing where system calls cannot be watched.
 */
export async function countFlushes(
  script: string,
  keys: number,
): Promise<{ flushes: number; keys: number } | undefined> {
  if (spawnSync('strace', ['-o', '/dev/null', 'true']).status !== 0) return undefined
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const trace = join(folder, 'trace')
  const watch = ['strace', '-f', '-y', '-e', 'trace=fsync,fdatasync', '-o', trace]
  const victim = await Victim.start(script, folder, watch)
  try {
    const { id: projectId } = await victim.request('1', 'projectCreate', {
      title: 'Tides',
      language: 'en-US',
    })
    const { id: chapterId } = await victim.request('1', 'chapterCreate', { projectId })
    const typist = await Typist.sitDown(victim, new Ledger(), chapterId, '1')
    const count = () => readFileSync(trace, 'utf8').match(/app\.sqlite-wal>/g)?.length ?? 0
    const before = count()
    for (let key = 0; key < keys; key++) {
      typist.pressKey()
      await typist.saved()
    }
    const flushes = count() - before
    if (flushes < keys) throw new Error(`${keys} keys were acknowledged after ${flushes} flushes`)
    return { flushes, keys }
  } finally {
    await victim.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}
