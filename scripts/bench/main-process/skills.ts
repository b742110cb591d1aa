// Whether the skills that come with the program hold up an author who begins to write at once.

import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Line, median } from '../figures.mjs'

const ROUNDS = 25

export const programs = ['scripts/bench/main-process/starts/first-save.ts']

export function run(start: string): Line[] {
  const folder = mkdtempSync(join(tmpdir(), 'bench-skills-'))
  /** Milliseconds until the first save of a start is on the disk. */
  const firstSave = (skills: 'with-skills' | 'without') => {
    const { stdout, status } = spawnSync(process.execPath, [start, join(folder, 'app.sqlite'), skills], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    if (status !== 0) throw new Error('A start has failed')
    return Number(stdout)
  }
  try {
    firstSave('with-skills')
    const rounds = Array.from({ length: ROUNDS }, () => [firstSave('without'), firstSave('with-skills')])
    const [bare, ours] = [0, 1].map((which) => median(rounds.map((times) => times[which]!)))
    if (process.env.VERBOSE) console.error(rounds)
    return [
      {
        name: 'the first save after a second start / without shipped skills',
        ratio: ours! / bare!,
        target: 1.2,
      },
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
