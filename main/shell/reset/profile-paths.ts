import { dirname, isAbsolute, join, parse, resolve, sep } from 'node:path'
import { APP_DATA_DIR_NAME, type LocalDataPaths } from '../../runtime/index.ts'
import { RESET_ID } from './marker.ts'
import type { ResetFiles } from './reset-files.ts'

export interface ResetProfilePaths {
  /** All data of the program. */
  source: string
  /** The folder around it, in which it may be moved. */
  userDataRoot: string
  trashEntry: string
  /** Where the data goes, inside the trash entry. */
  target: string
}

type Roots = Pick<LocalDataPaths, 'appDataRoot' | 'resetTrashRoot'>

/** Undefined unless every path is certain to be ours: what a reset moves is deleted afterwards. */
export function resolveResetProfilePaths(
  files: ResetFiles,
  { appDataRoot, resetTrashRoot }: Roots,
  homeDirectory: string,
  resetId: string,
): ResetProfilePaths | undefined {
  if (!RESET_ID.test(resetId)) return undefined
  if (![appDataRoot, resetTrashRoot, homeDirectory].every(isAbsolute)) return undefined
  const source = resolve(appDataRoot)
  const trashRoot = resolve(resetTrashRoot)
  const home = resolve(homeDirectory)
  const userDataRoot = dirname(source)
  const isDisk = [source, userDataRoot].includes(parse(source).root)
  if (isDisk || source === home || userDataRoot === home) return undefined
  if (source !== join(userDataRoot, APP_DATA_DIR_NAME) || dirname(dirname(trashRoot)) !== userDataRoot)
    return undefined
  const trashEntry = join(trashRoot, resetId)
  const target = join(trashEntry, APP_DATA_DIR_NAME)
  if (!target.startsWith(trashRoot + sep)) return undefined
  const areFolders = [source, dirname(trashRoot), trashRoot, trashEntry, target].every((path) =>
    ['directory', 'absent'].includes(files.kindOf(path)),
  )
  return areFolders ? { source, userDataRoot, trashEntry, target } : undefined
}

/**
 * Whether the next start could move the data away at all. Asked before anything stops: found out only then, no start would
 * get past it again.
 */
export function canMoveProfile(
  files: ResetFiles,
  roots: Roots,
  homeDirectory: string,
  resetId: string,
): boolean {
  try {
    const paths = resolveResetProfilePaths(files, roots, homeDirectory, resetId)
    if (!paths) return false
    let nearest = paths.trashEntry
    while (files.kindOf(nearest) === 'absent') nearest = dirname(nearest)
    const volume = files.volumeOf(paths.source)
    return volume !== undefined && volume === files.volumeOf(nearest)
  } catch {
    return false
  }
}
