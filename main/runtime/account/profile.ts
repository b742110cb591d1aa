import { mkdirSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { z } from 'zod'
import { chooseUserDataFolder } from './data-paths.ts'

const DEVELOPMENT_FOLDER = 'lark-spindle-dev'
const PRODUCT_FOLDER = 'Larkspindle'

/**
 * Chooses where this process keeps its data. A program run from source has a folder of its own, so that
 * development data never mixes with an installed copy's; `chosen` names another one for tests and second copies.
 */
export function configureDataProfile(isPackaged: boolean, chosen?: string): string {
  const usual = join(applicationDataFolder(), isPackaged ? PRODUCT_FOLDER : DEVELOPMENT_FOLDER)
  const folder = resolve(chosen ?? usual)
  chooseUserDataFolder(folder)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

function applicationDataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

const storeProfile = z.object({
  channel: z.enum(['store', 'sideload']),
  productId: z.string().trim().min(1).max(64),
})
export type WindowsStoreProfile = z.infer<typeof storeProfile>

export class WindowsStoreProfileError extends Error {
  override name = 'WindowsStoreProfileError'
  constructor() {
    super(
      'The Windows package is configured incorrectly. Please reinstall the app. Your novels were not changed.',
    )
  }
}

/** Where Windows keeps the packages of its store, and nothing else. */
const STORE_FOLDER = /[\\/]WindowsApps[\\/]/i

/** How this installation is distributed; undefined everywhere but in a Windows Store package. */
export function getWindowsStoreProfile(
  resourcesFolder: string,
  { platform, execPath }: Pick<NodeJS.Process, 'platform' | 'execPath'> = process,
): WindowsStoreProfile | undefined {
  if (platform !== 'win32' || !STORE_FOLDER.test(execPath)) return undefined
  try {
    return storeProfile.parse(JSON.parse(readFileSync(join(resourcesFolder, 'windows-store.json'), 'utf8')))
  } catch {
    throw new WindowsStoreProfileError()
  }
}
