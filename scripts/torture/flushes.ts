import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Ledger } from './ledger.ts'
import { Victim } from './victim-process.ts'
import { Typist } from './writers.ts'

/** What each key needs on the disk, by its name in a trace: its own file, that file's name, and its commit. */
const WANTED = {
  files: /\.update\.[^>]*>/g,
  folders: /\/recovery\/yjs>/g,
  commits: /app\.sqlite-wal>/g,
}

/**
 * Counts what was flushed while keys were saved one by one: each acknowledgement stands for at least one flush of
 * each kind. Answers the flushes and the keys, or nothing where system calls cannot be watched.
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
    const countEach = () => {
      const flushed = readFileSync(trace, 'utf8')
      return Object.entries(WANTED).map(([kind, name]) => ({ kind, count: flushed.match(name)?.length ?? 0 }))
    }
    const before = countEach()
    for (let key = 0; key < keys; key++) {
      typist.pressKey()
      await typist.saved()
    }
    const flushes = countEach().map(({ kind, count }, index) => ({
      kind,
      count: count - before[index]!.count,
    }))
    for (const { kind, count } of flushes) {
      if (count < keys) throw new Error(`${keys} keys were acknowledged after ${count} flushes of ${kind}`)
    }
    return { flushes: flushes.reduce((sum, { count }) => sum + count, 0), keys }
  } finally {
    await victim.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}
