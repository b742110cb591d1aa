import { dirname } from 'node:path'
import type { ResetFailureCode } from '../../../shared/device/index.ts'
import type { LocalDataPaths } from '../../runtime/index.ts'
import {
  type ArmedResetMarker,
  type FailedResetMarker,
  parseResetMarker,
  type ResetMarker,
  writeResetMarker,
} from './marker.ts'
import { type ResetProfilePaths, resolveResetProfilePaths } from './profile-paths.ts'
import type { ResetFiles } from './reset-files.ts'

type HaltReason =
  | 'marker_unreadable'
  | 'marker_invalid'
  /** It still says "armed", and neither takes another word nor goes away. */
  | 'marker_stuck'
  | 'unsafe_path'
  | 'ambiguous_commit'
  | 'inconsistent_state'

/** What lies on the disk cannot be judged safely, so this start must open no data. */
export class ResetRecoveryHaltError extends Error {
  override name = 'ResetRecoveryHaltError'
  readonly reason: HaltReason
  constructor(reason: HaltReason) {
    super(`The last reset is in doubt: ${reason}`)
    this.reason = reason
  }
}

export type ResetCommitResult =
  | { status: 'no_reset' }
  | { status: 'completed'; marker: ResetMarker; trashCleanup: 'pending' | 'complete' }
  /** The data stays where it is. */
  | { status: 'failed'; marker: FailedResetMarker }

export interface ResetCommitDeps {
  files: ResetFiles
  paths: Pick<LocalDataPaths, 'appDataRoot' | 'resetTrashRoot' | 'resetMarkerPath'>
  homeDirectory: string
  /** How long a start may wait for other programs to let go of the data. */
  retry?: { budgetMs: number; delayMs: number }
  log?: (event: string, error: unknown) => void
}

const DEFAULT_RENAME_RETRY = { budgetMs: 5000, delayMs: 250 }
/** Somebody still holds a file open. Elsewhere than on Windows the other two say that it may never be moved. */
const TRANSIENT_RENAME_CODES = process.platform === 'win32' ? ['EBUSY', 'EPERM', 'EACCES'] : ['EBUSY']

/**
 * Brings a reset that an earlier program has decided on to its end: all data is moved away by one rename, or stays. It
 * deletes no data, and after a crash at any point the next start goes on from there. No start gets past it while the marker
 * says "armed", or a later one would clear what was written in between.
 */
export function convergeResetState(deps: ResetCommitDeps): ResetCommitResult {
  const { files, paths, homeDirectory } = deps
  const marker = readMarker(files, paths.resetMarkerPath)
  if (!marker) return { status: 'no_reset' }
  const profile = resolveResetProfilePaths(files, paths, homeDirectory, marker.resetId)
  if (!profile) throw new ResetRecoveryHaltError('unsafe_path')
  if (marker.phase === 'armed') return commitArmedReset(deps, marker, profile)
  if (marker.phase === 'detached') return completed(files, marker, profile)
  assertUnmoved(files, profile)
  return { status: 'failed', marker }
}

function readMarker(files: ResetFiles, path: string): ResetMarker | undefined {
  let text: string | undefined
  try {
    text = files.readText(path)
  } catch {
    throw new ResetRecoveryHaltError('marker_unreadable')
  }
  if (text === undefined) return undefined
  const marker = parseResetMarker(text)
  if (!marker) throw new ResetRecoveryHaltError('marker_invalid')
  return marker
}

const exists = (files: ResetFiles, path: string) => files.kindOf(path) !== 'absent'

const completed = (files: ResetFiles, marker: ResetMarker, { trashEntry }: ResetProfilePaths) => ({
  status: 'completed' as const,
  marker,
  trashCleanup: exists(files, trashEntry) ? ('pending' as const) : ('complete' as const),
})

function commitArmedReset(
  deps: ResetCommitDeps,
  marker: ArmedResetMarker,
  profile: ResetProfilePaths,
): ResetCommitResult {
  const { files, log } = deps
  const { source, userDataRoot, trashEntry, target } = profile
  const detached: ResetMarker = { ...marker, phase: 'detached' }
  // The last start got as far as the rename, or there was nothing to clear.
  if (!exists(files, source)) {
    settleMarker(deps, detached)
    return completed(files, detached, profile)
  }
  if (exists(files, target)) throw new ResetRecoveryHaltError('ambiguous_commit')
  try {
    files.makeFolder(trashEntry)
  } catch (error) {
    log?.('trash_parent_failed', error)
    return recordFailure(deps, marker, profile, 'profile_rename_failed')
  }
  const volume = files.volumeOf(source)
  if (volume === undefined || volume !== files.volumeOf(trashEntry))
    throw new ResetRecoveryHaltError('unsafe_path')
  const failure = renameWithBoundedRetry(deps, profile)
  if (failure) return recordFailure(deps, marker, profile, failure)
  files.flushFolder(userDataRoot)
  files.flushFolder(trashEntry)
  settleMarker(deps, detached)
  return completed(files, detached, profile)
}

/** Answers why the data could not be moved, or nothing when it was. */
function renameWithBoundedRetry(
  { files, retry = DEFAULT_RENAME_RETRY, log }: ResetCommitDeps,
  { source, target }: ResetProfilePaths,
): ResetFailureCode | undefined {
  for (let waited = 0; ; waited += retry.delayMs) {
    try {
      files.rename(source, target)
      return undefined
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? String(error.code) : ''
      const isTransient = TRANSIENT_RENAME_CODES.includes(code)
      if (!isTransient || waited + retry.delayMs > retry.budgetMs) {
        log?.('rename_failed', error)
        return isTransient ? 'profile_busy' : 'profile_rename_failed'
      }
      log?.('rename_retry', error)
      files.sleep(retry.delayMs)
    }
  }
}

function recordFailure(
  deps: ResetCommitDeps,
  marker: ArmedResetMarker,
  profile: ResetProfilePaths,
  failureCode: ResetFailureCode,
): ResetCommitResult {
  assertUnmoved(deps.files, profile)
  const failed: FailedResetMarker = { ...marker, phase: 'failed', failureCode }
  settleMarker(deps, failed)
  return { status: 'failed', marker: failed }
}

function assertUnmoved(files: ResetFiles, { source, target }: ResetProfilePaths): void {
  if (!exists(files, source) || exists(files, target)) throw new ResetRecoveryHaltError('inconsistent_state')
}

/** Without any marker this start still knows what to tell its author, and no later one clears anything. */
function settleMarker(
  { files, paths: { resetMarkerPath }, log }: ResetCommitDeps,
  marker: ResetMarker,
): void {
  try {
    writeResetMarker(files, resetMarkerPath, marker)
  } catch (error) {
    log?.('marker_write_failed', error)
    try {
      files.remove(resetMarkerPath)
      files.flushFolder(dirname(resetMarkerPath))
    } catch (refusal) {
      log?.('marker_remove_failed', refusal)
      throw new ResetRecoveryHaltError('marker_stuck')
    }
  }
}
