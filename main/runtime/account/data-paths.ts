import { createHash } from 'node:crypto'
import { join } from 'node:path'

export const APP_DATA_DIR_NAME = 'data'
export const RESET_CONTROL_DIR_NAME = 'reset-control'

/** The files and folders of the device and of one account. A subject names only what lies inside its own folder. */
export interface LocalDataPaths {
  /** All application data; a local data reset moves this folder as a whole. */
  appDataRoot: string
  deviceDatabasePath: string
  configPath: string
  /** The stored sign-in, encrypted. */
  authFilePath: string
  accountDataRoot: string
  /** ":memory:" while signed out: nothing that is written then outlives the process. */
  databasePath: string
  projectsPath: string
  assetsPath: string
  assistantImagesPath: string
  /** The files that the author has given to the assistant, by conversation. */
  attachmentsPath: string
  stagedMediaPath: string
  mediaCachePath: string
  logsPath: string
  storageMaintenancePath: string
  gatewayModelsCachePath: string
  /** The pages' own storage. */
  sessionDataRoot: string
  /** Beside the data, so that moving the data leaves it in place. */
  resetControlRoot: string
  resetMarkerPath: string
  resetTrashRoot: string
}

export function resolveLocalDataPaths(userDataPath: string, userId: string | null): LocalDataPaths {
  const appDataRoot = join(userDataPath, APP_DATA_DIR_NAME)
  const device = join(appDataRoot, 'device')
  // The digest keeps user ids out of every path.
  const account = userId === null ? 'signed-out' : createHash('sha256').update(userId, 'utf8').digest('hex')
  const accountDataRoot = join(appDataRoot, 'accounts', account)
  const resetControlRoot = join(userDataPath, RESET_CONTROL_DIR_NAME)
  return {
    appDataRoot,
    deviceDatabasePath: join(device, 'preferences.sqlite'),
    configPath: join(device, 'config.json'),
    authFilePath: join(device, 'auth.encrypted'),
    accountDataRoot,
    databasePath: userId === null ? ':memory:' : join(accountDataRoot, 'app.sqlite'),
    projectsPath: join(accountDataRoot, 'projects'),
    assetsPath: join(accountDataRoot, 'assets'),
    assistantImagesPath: join(accountDataRoot, 'assistant-images'),
    attachmentsPath: join(accountDataRoot, 'attachments'),
    stagedMediaPath: join(accountDataRoot, 'staged-media'),
    mediaCachePath: join(accountDataRoot, 'media-cache'),
    logsPath: join(accountDataRoot, 'logs'),
    storageMaintenancePath: join(accountDataRoot, 'storage-maintenance.json'),
    gatewayModelsCachePath: join(accountDataRoot, 'gateway_models_cache.json'),
    sessionDataRoot: join(appDataRoot, 'chromium'),
    resetControlRoot,
    resetMarkerPath: join(resetControlRoot, 'marker.json'),
    resetTrashRoot: join(resetControlRoot, 'trash'),
  }
}

let userDataPath: string | undefined
let selected: LocalDataPaths | undefined

/** Chooses the per-user data folder of this process, before anything has asked for a path. */
export function chooseUserDataFolder(path: string): void {
  if (selected) throw new Error('The local data profile has already been resolved')
  userDataPath = path
}

/** The paths of the current account; before the first account is mounted, those of the signed-out state. */
export function localDataPaths(): LocalDataPaths {
  return (selected ??= resolveLocalDataPaths(requireUserDataPath(), null))
}

export function selectAccountDataPaths(userId: string | null): LocalDataPaths {
  selected = resolveLocalDataPaths(requireUserDataPath(), userId)
  return selected
}

function requireUserDataPath(): string {
  if (userDataPath === undefined) throw new Error('The per-user data folder has not been chosen')
  return userDataPath
}
