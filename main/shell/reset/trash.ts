import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Acknowledgement } from '../../../shared/device/index.ts'
import { listFolder, type LocalDataPaths } from '../../runtime/index.ts'
import { parseResetMarker, RESET_ID, writeResetMarker } from './marker.ts'
import type { ResetFiles } from './reset-files.ts'

interface TrashDeps {
  files: ResetFiles
  paths: Pick<LocalDataPaths, 'resetTrashRoot' | 'resetMarkerPath'>
  /** Deletes a folder with all that it holds. */
  removeFolder?: (path: string) => Promise<void>
  log?: (event: string, error: unknown) => void
}

/** Tries again for some seconds where another program still holds a file. */
const removePatiently = (path: string) =>
  rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })

/**
 * Deletes what resets have moved away, and the marker once its author has read the notice. Answers the ids whose data could
 * not be deleted.
 */
export async function sweepResetTrash(deps: TrashDeps): Promise<string[]> {
  const { files, paths, removeFolder = removePatiently, log } = deps
  const retained: string[] = []
  // Behind a link lies a folder that no reset has filled.
  const isOurs = [dirname(paths.resetTrashRoot), paths.resetTrashRoot].every(
    (path) => files.kindOf(path) === 'directory',
  )
  for (const name of isOurs ? await listFolder(paths.resetTrashRoot) : []) {
    if (!RESET_ID.test(name)) continue
    try {
      await removeFolder(join(paths.resetTrashRoot, name))
    } catch (error) {
      log?.('trash_remove_failed', error)
      retained.push(name)
    }
  }
  removeSettledMarker(deps, retained)
  return retained
}

function removeSettledMarker({ files, paths, log }: TrashDeps, retained: readonly string[]): void {
  try {
    const text = files.readText(paths.resetMarkerPath)
    const marker = text === undefined ? undefined : parseResetMarker(text)
    if (marker?.notice !== 'acknowledged' || marker.phase === 'armed') return
    if (!retained.includes(marker.resetId)) files.remove(paths.resetMarkerPath)
  } catch (error) {
    log?.('marker_read_failed', error)
  }
}

/** A reset that has just been decided on has nothing to acknowledge yet: its marker must reach the next start. */
export function acknowledgeResetNotice(
  files: ResetFiles,
  markerPath: string,
  expectedResetId: string | undefined,
): Acknowledgement {
  const text = files.readText(markerPath)
  if (text === undefined) return 'absent'
  const marker = parseResetMarker(text)
  if (!marker || marker.phase === 'armed') return 'ignored'
  if (expectedResetId !== undefined && marker.resetId !== expectedResetId) return 'ignored'
  if (marker.notice === 'acknowledged') return 'already_acknowledged'
  writeResetMarker(files, markerPath, { ...marker, notice: 'acknowledged' })
  return 'acknowledged'
}
