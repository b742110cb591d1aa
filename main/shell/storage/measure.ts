/*
 * Adds up the sizes of the program's files and sorts them by what they are for. One recursive walk
 * covers the data folder and a second one the reset folder; each hands path and size to a
 * callback, which adds to the total and to exactly one other sum. The database adds what it could
 * give back, and the last maintenance report is read from its file. A failure on the way lowers
 * `complete` and does not throw away the rest.
 */
import { lstat, readdir, readFile } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { z } from 'zod'
import type { LocalStorageUsage, MaintenanceReport } from '../../../shared/device/index.ts'
import { isMissing, type LocalDatabase, type LocalDataPaths, systemEnv } from '../../runtime/index.ts'
import { readDatabaseSpace } from './maintenance.ts'

/**
 * Looks at every file below `root`, without following links. Answers whether all could be seen. One at a time: thousands at
 * once would hold up everything else.
 */
export async function measureFiles(
  root: string,
  visit: (path: string, bytes: number) => void,
): Promise<boolean> {
  try {
    const entry = await lstat(root)
    if (entry.isFile()) visit(root, entry.size)
    // A link is neither a file nor a directory to lstat, so it adds nothing and counts as seen.
    if (!entry.isDirectory()) return true
    let isComplete = true
    for (const name of await readdir(root)) {
      // The walk goes on after a failure, so the sums hold whatever could be read.
      if (!(await measureFiles(join(root, name), visit))) isComplete = false
    }
    return isComplete
  } catch (error) {
    // What `isMissing` recognises is no gap in the figures; other errors make the answer false up
    // to the root.
    return isMissing(error)
  }
}

type AccountBytes = NonNullable<LocalStorageUsage['currentAccount']>

const FILES: Record<string, keyof AccountBytes> = {
  'app.sqlite': 'databaseBytes',
  'app.sqlite-wal': 'walBytes',
  'app.sqlite-shm': 'walBytes',
}
/**
 * Looked up by the first segment below the account's folder, so a file that lies there directly
 * can be listed as well.
 */
const FOLDERS: Record<string, keyof AccountBytes> = {
  projects: 'mediaBytes',
  assets: 'mediaBytes',
  'media-cache': 'cacheBytes',
  'staged-media': 'cacheBytes',
  logs: 'cacheBytes',
  'gateway_models_cache.json': 'cacheBytes',
}

function kindOf(segments: readonly string[]): keyof AccountBytes {
  const [first = ''] = segments
  if (FILES[first]) return FILES[first]
  // The last segment is the file itself and does not count. This comes before the folders:
  // projects/a/recovery/cover.webp is recovery, though projects alone would make it media.
  if (segments.slice(0, -1).includes('recovery')) return 'recoveryBytes'
  return FOLDERS[first] ?? 'otherBytes'
}

/** What the program keeps on this computer. Signed out, every account is another one. */
export async function readLocalStorageUsage(
  database: LocalDatabase,
  paths: LocalDataPaths,
): Promise<LocalStorageUsage> {
  const isSignedIn = paths.databasePath !== ':memory:'
  const own: AccountBytes = {
    databaseBytes: 0,
    walBytes: 0,
    mediaBytes: 0,
    recoveryBytes: 0,
    cacheBytes: 0,
    otherBytes: 0,
  }
  const usage = { totalBytes: 0, otherAccountsBytes: 0, sharedBytes: 0, pendingResetBytes: 0 }
  const accounts = dirname(paths.accountDataRoot) + sep
  // The separator at the end keeps a neighbour apart: without it, a folder lin2 would count as
  // part of lin.
  const ownFolder = paths.accountDataRoot + sep
  const isDataComplete = await measureFiles(paths.appDataRoot, (path, bytes) => {
    usage.totalBytes += bytes
    // The own folder lies below the accounts folder too, so it has to be tested first.
    if (isSignedIn && path.startsWith(ownFolder))
      own[kindOf(relative(paths.accountDataRoot, path).split(sep))] += bytes
    else if (path.startsWith(accounts)) usage.otherAccountsBytes += bytes
    else usage.sharedBytes += bytes
  })
  const isResetComplete = await measureFiles(paths.resetControlRoot, (path, bytes) => {
    usage.totalBytes += bytes
    usage[path.startsWith(paths.resetTrashRoot + sep) ? 'pendingResetBytes' : 'sharedBytes'] += bytes
  })
  // Undefined when signed out and also when the read failed; only the failure makes the figures
  // incomplete.
  const space = isSignedIn ? spaceOf(database) : undefined
  return {
    ...usage,
    measuredAt: systemEnv.now(),
    complete: isDataComplete && isResetComplete && (space !== undefined || !isSignedIn),
    currentAccount: isSignedIn ? own : null,
    reclaimableBytes: space?.reclaimableBytes ?? null,
    maintenanceSupported: space?.isSupported ?? false,
    lastMaintenance: isSignedIn ? await readLastMaintenance(paths.storageMaintenancePath) : null,
  }
}

function spaceOf(database: LocalDatabase) {
  try {
    return database.read(readDatabaseSpace)
  } catch {
    return undefined
  }
}

const report = z.object({ completedAt: z.int().nonnegative(), reclaimedBytes: z.int().nonnegative() })

async function readLastMaintenance(path: string): Promise<MaintenanceReport | null> {
  try {
    return report.parse(JSON.parse(await readFile(path, 'utf8')))
  } catch {
    // A report that is absent or malformed reads as none, and `complete` is not affected.
    return null
  }
}
