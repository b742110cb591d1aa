/*
 * Drives convergeResetState, the half of a reset that runs at a start, along with the marker, path
 * and trash code around it, on real files in a temporary folder. A test usually arms a reset, lets
 * one or more starts run with some file operations made to fail, and then looks at one file, the
 * novel. Old words still there mean the data stayed, no file means it was moved away, and new
 * words must outlive later starts.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { resolveLocalDataPaths } from '../../runtime/index.ts'
import { convergeResetState } from './commit.ts'
import { type ResetMarker, writeResetMarker } from './marker.ts'
import { canMoveProfile } from './profile-paths.ts'
import { type ResetFiles, resetFiles } from './reset-files.ts'
import { acknowledgeResetNotice, sweepResetTrash } from './trash.ts'

const resetId = '0b6f2c1e-8a53-4d0e-9c7d-2f1a4b5c6d7e'
const armed: ResetMarker = {
  version: 1,
  resetId,
  phase: 'armed',
  revocation: 'pending',
  notice: 'pending',
}

let home: string
let paths: ReturnType<typeof resolveLocalDataPaths>
let novel: string
// The profile lies one level below the home folder, because a reset is refused when the folder
// around the data is the home folder itself.
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'reset-'))
  paths = resolveLocalDataPaths(join(home, 'profile'), null)
  novel = join(paths.appDataRoot, 'novel')
  write('old words')
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

/**
 * Makes the folder again each time, since a finished reset has moved it away as a whole.
 */
function write(words: string) {
  mkdirSync(paths.appDataRoot, { recursive: true })
  writeFileSync(novel, words)
}
const read = () => (existsSync(novel) ? readFileSync(novel, 'utf8') : undefined)
const arm = () => writeResetMarker(resetFiles, paths.resetMarkerPath, armed)
const start = (files: Partial<ResetFiles> = {}) =>
  convergeResetState({ files: { ...resetFiles, ...files }, paths, homeDirectory: home })
/**
 * Gives back a function that can stand in for a file operation. The code is set as a property
 * because the retry of the rename decides by error.code.
 */
const fails = (code: string) => () => {
  throw Object.assign(new Error(code), { code })
}

/** Does so many steps, and none after them, as when the program is killed there. */
function killedAfter(steps: number): ResetFiles {
  let done = 0
  const step =
    (work: (...input: never[]) => unknown) =>
    (...input: never[]) => {
      // The count stays at the limit, so later calls throw as well. The clean-up in the catch
      // blocks therefore cannot touch the disk either, just as in a dead process.
      if (done === steps) throw new Error('killed')
      done += 1
      return work(...input)
    }
  return Object.fromEntries(
    Object.entries(resetFiles).map(([name, work]) => [name, step(work as never)]),
  ) as unknown as ResetFiles
}

test('killed between any two steps, everything is gone after the next start, and what is written then stays', () => {
  // There is no upper bound: each round allows one more file operation, until a start gets through
  // without being cut off.
  for (let steps = 0; ; steps++) {
    write('old words')
    arm()
    let isDone = true
    try {
      start(killedAfter(steps))
    } catch {
      isDone = false
    }
    // Holds whether or not the killed start got as far as the rename. If the marker still says
    // "armed" and the data is gone, the next start only brings the marker up to date.
    expect(start()).toMatchObject({ status: 'completed', trashCleanup: 'pending' })
    expect(read()).toBeUndefined()
    write('new words')
    for (let later = 0; later < 2; later++) start()
    expect(read()).toBe('new words')
    // Takes away marker and trash together. Otherwise the next round, with the same reset id,
    // would find its target taken and halt with ambiguous_commit.
    rmSync(paths.resetControlRoot, { recursive: true })
    if (isDone) break
  }
})

// In all three cases the fault also hits the writing of the next marker, so the marker is removed
// instead and the second start finds no reset. With the full disk the rename itself still works,
// which is why nothing is left there.
test.each([
  ['the data cannot be moved', { rename: fails('EPERM') }, 'old words'],
  ['the disk is full', { writeFlushed: fails('ENOSPC') }, undefined],
  ['the disk is full before anything has moved', { makeFolder: fails('ENOSPC') }, 'old words'],
])('no later start clears anything when %s', (_what, faults, left) => {
  arm()
  start(faults)
  expect(read()).toBe(left)
  write('new words')
  start()
  expect(read()).toBe('new words')
})

test('a start that cannot get rid of the decision opens no data, and a later one goes on', () => {
  arm()
  // The data has moved by now, but the marker can be neither replaced nor removed and still says
  // "armed". Going on would let a later start clear what is written after this one.
  expect(() => start({ writeFlushed: fails('EIO'), remove: fails('EIO') })).toThrow('marker_stuck')
  expect(start()).toMatchObject({ status: 'completed' })
})

test('while another program holds the data, the start waits for it, but not for ever', () => {
  arm()
  const waits: number[] = []
  const rename = (from: string, to: string) =>
    from === paths.appDataRoot ? fails('EBUSY')() : resetFiles.rename(from, to)
  const result = start({ rename, sleep: (ms) => waits.push(ms) })
  expect(result).toMatchObject({ status: 'failed', marker: { failureCode: 'profile_busy' } })
  // With 5000 ms to spend in steps of 250 ms, it sleeps after the tries at 0, 250 and so on up to
  // 4750, which makes 20. The try at 5000 is the last, as 5250 would exceed the budget.
  expect(waits).toHaveLength(20)
  // The rename would work now, but a failed marker is final: the start reports it and does not try
  // again.
  expect(start()).toMatchObject({ status: 'failed' })
  expect(read()).toBe('old words')
})

// Text that is no JSON and JSON of the wrong shape end alike. An extra key is refused too, and so
// is a failed phase without its failureCode.
test.each([
  '{}',
  '[]',
  'half',
  JSON.stringify({ ...armed, more: 1 }),
  JSON.stringify({ ...armed, phase: 'failed' }),
])('a marker that says %s stops the start', (text) => {
  mkdirSync(paths.resetControlRoot, { recursive: true })
  writeFileSync(paths.resetMarkerPath, text)
  expect(() => start()).toThrow('marker_invalid')
  expect(read()).toBe('old words')
})

test('a data folder that is a link, and one right in the home folder, are refused before anything stops', () => {
  const mayMove = (homeDirectory = home) => canMoveProfile(resetFiles, paths, homeDirectory, resetId)
  // The trash entry does not exist yet, so the volumes are compared at its nearest parent that
  // does.
  expect(mayMove()).toBe(true)
  // Taken as the home folder, the profile folder is the one right around the data, which is
  // refused.
  expect(mayMove(join(home, 'profile'))).toBe(false)
  const elsewhere = join(home, 'elsewhere')
  resetFiles.rename(paths.appDataRoot, elsewhere)
  symlinkSync(elsewhere, paths.appDataRoot)
  expect(mayMove()).toBe(false)
})

test('the old data is deleted at once, and the marker when its author has read the notice', async () => {
  arm()
  expect(acknowledgeResetNotice(resetFiles, paths.resetMarkerPath, undefined)).toBe('ignored')
  start()
  // A folder whose name is no reset id, to show that the sweep leaves it alone.
  mkdirSync(join(paths.resetTrashRoot, 'notes'))
  const sweep = (removeFolder?: () => Promise<void>) =>
    sweepResetTrash({ files: resetFiles, paths, removeFolder })
  expect(acknowledgeResetNotice(resetFiles, paths.resetMarkerPath, resetId)).toBe('acknowledged')
  // The sweep answers with the ids it could not delete. The marker stays while old data is left,
  // even though the notice has been read.
  expect(await sweep(async () => fails('EBUSY')())).toEqual([resetId])
  expect(existsSync(paths.resetMarkerPath)).toBe(true)
  expect(await sweep()).toEqual([])
  expect([resetId, 'notes'].map((name) => existsSync(join(paths.resetTrashRoot, name)))).toEqual([
    false,
    true,
  ])
  expect(start()).toEqual({ status: 'no_reset' })
})

test.each([
  ['the folder of old data', () => paths.resetTrashRoot],
  ['the folder around it', () => paths.resetControlRoot],
])('nothing is deleted behind a link that stands in for %s', async (_what, linkOf) => {
  const link = linkOf()
  const elsewhere = join(home, 'elsewhere')
  // The old data is put where the sweep would come upon it if it followed the link: right in
  // elsewhere for the trash folder, one level deeper for the folder around it.
  const old = join(elsewhere, relative(link, paths.resetTrashRoot), resetId)
  mkdirSync(old, { recursive: true })
  mkdirSync(dirname(link), { recursive: true })
  symlinkSync(elsewhere, link)
  expect(await sweepResetTrash({ files: resetFiles, paths })).toEqual([])
  expect(existsSync(old)).toBe(true)
})
