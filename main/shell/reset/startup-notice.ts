/*
 * Ends at boot a reset that an earlier run began, and keeps in module state what the author is to
 * be told about it. Recovery comes first, because the later steps rely on the notice and the reset
 * id that it stores. The sweep deletes the data that was moved away and may then turn the notice
 * to complete. Acknowledging writes to the marker, drops the notice and sweeps once more, since an
 * unread marker outlasts a sweep.
 */
import { homedir } from 'node:os'
import type { Acknowledgement, StartupNotice } from '../../../shared/device/index.ts'
import { localDataPaths, warnErrorMetadata } from '../../runtime/index.ts'
import { convergeResetState, type ResetCommitResult } from './commit.ts'
import { reportedRevocation } from './marker.ts'
import { resetFiles as files } from './reset-files.ts'
import { acknowledgeResetNotice, sweepResetTrash } from './trash.ts'

/** Of this process, whoever is signed in. */
let notice: StartupNotice | null = null
/**
 * Lets an acknowledgement pass over the marker of a different reset. While it is undefined, the id
 * is not compared.
 */
let lastResetId: string | undefined

const logAs = (line: string) => (event: string, error: unknown) =>
  warnErrorMetadata(line, error, { ids: { event } })

/** Ends a reset that was begun before this start. Nothing of the data may have been opened yet. */
export function recoverFromReset(): void {
  const log = logAs('[reset-commit] boot recovery event')
  const result = convergeResetState({ files, paths: localDataPaths(), homeDirectory: homedir(), log })
  lastResetId = result.status === 'no_reset' ? undefined : result.marker.resetId
  notice = toStartupNotice(result)
}

export function toStartupNotice(result: ResetCommitResult): StartupNotice | null {
  // An acknowledged marker stays on the disk while its data cannot be deleted, so a later start
  // may still find it and must keep silent.
  if (result.status === 'no_reset' || result.marker.notice === 'acknowledged') return null
  if (result.status === 'failed') {
    const { failureCode: code, revocation } = result.marker
    // With a value other than 'not_authenticated' the session may have ended, so the author is
    // warned.
    return { status: 'reset_failed', code, remoteSessionMayBeRevoked: revocation !== 'not_authenticated' }
  }
  const { marker, trashCleanup } = result
  return { status: 'reset_completed', revocation: reportedRevocation(marker), trashCleanup }
}

export const currentStartupNotice = (): StartupNotice | null => notice

/** Never rejects: what stays is tried again at the next start. */
export async function runResetTrashSweep(): Promise<void> {
  try {
    const log = logAs('[reset-sweep] cleanup event')
    const retained = await sweepResetTrash({ files, paths: localDataPaths(), log })
    // Looked at after the await: a notice acknowledged meanwhile is null by now and must not come
    // back.
    if (notice?.status === 'reset_completed' && retained.length === 0)
      notice = { ...notice, trashCleanup: 'complete' }
  } catch (error) {
    warnErrorMetadata('[reset-sweep] cleanup failed', error)
  }
}

export function acknowledgeStartupNotice(): Acknowledgement {
  let result: Acknowledgement
  try {
    result = acknowledgeResetNotice(files, localDataPaths().resetMarkerPath, lastResetId)
  } catch (error) {
    warnErrorMetadata('[reset-sweep] notice acknowledgement failed', error)
    // The notice stays as it was, so the author can acknowledge it again.
    return 'ignored'
  }
  notice = null
  void runResetTrashSweep()
  return result
}
