import { join, resolve, sep } from 'node:path'
import { type LocalDataPaths, localDataPaths } from '../../runtime/index.ts'

/** The types of the pictures that may be picked, by their extensions. */
export const ALLOWED_IMAGE_EXTENSIONS: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
}

/** `extension` has its dot and is in lower case. */
export function imageTypeOf(extension: string): string | undefined {
  return Object.hasOwn(ALLOWED_IMAGE_EXTENSIONS, extension) ? ALLOWED_IMAGE_EXTENSIONS[extension] : undefined
}

// These texts become parts of paths. Letters, digits, hyphens and single dots lead nowhere on any system,
// except for the names that Windows gives to devices, whatever extension follows.
const SAFE_MEDIA_ID = /^[\w-]{1,128}$/
const SAFE_MEDIA_FILENAME = /^[\w-]+(\.[\w-]+)+$/
const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i
const STAGED_TOKEN = /^[0-9a-f]{32}$/

export function isSafeMediaFile(ownerId: string, filename: string): boolean {
  if (DEVICE_NAME.test(ownerId) || DEVICE_NAME.test(filename)) return false
  return SAFE_MEDIA_ID.test(ownerId) && filename.length <= 128 && SAFE_MEDIA_FILENAME.test(filename)
}

/** Holds for every path of a picture: it was put together from parts that came from outside. */
export function assertPathInside(root: string, candidate: string): string {
  const resolved = resolve(candidate)
  const base = resolve(root)
  if (resolved !== base && !resolved.startsWith(base + sep)) {
    throw new Error('Resolved media path escapes the Larkspindle data directory.')
  }
  return resolved
}

export function getLocalMediaFilePath(
  projectId: string,
  filename: string,
  paths: LocalDataPaths = localDataPaths(),
): string {
  return ownedFile(paths, projectId, filename, join(paths.projectsPath, projectId, 'assets', 'covers'))
}

export function getLocalAssetImagePath(
  assetId: string,
  filename: string,
  paths: LocalDataPaths = localDataPaths(),
): string {
  return ownedFile(paths, assetId, filename, join(paths.assetsPath, assetId, 'images'))
}

function ownedFile(paths: LocalDataPaths, ownerId: string, filename: string, folder: string): string {
  if (!isSafeMediaFile(ownerId, filename)) throw new Error('Unsafe media file name.')
  return assertPathInside(paths.accountDataRoot, join(folder, filename))
}

export function assertSafeStagedToken(token: string): void {
  if (!STAGED_TOKEN.test(token)) throw new Error('Invalid staged image token.')
}

/** The extension may be nothing but one of the four: on some systems a backslash in it would open a folder. */
export function getLocalStagedFilePath(
  token: string,
  extension: string,
  paths: LocalDataPaths = localDataPaths(),
): string {
  assertSafeStagedToken(token)
  if (!imageTypeOf(extension)) throw new Error('Unsupported image format.')
  return assertPathInside(paths.accountDataRoot, join(paths.stagedMediaPath, token + extension))
}
