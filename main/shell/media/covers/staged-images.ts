import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { type ImagePurpose, mediaUrl, type StagedImage } from '../../../../shared/media/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import {
  type Env,
  type LocalDataPaths,
  localDataPaths,
  systemEnv,
  writeDurableFile,
} from '../../../runtime/index.ts'
import { MAX_COVER_PIXELS, MAX_IMAGE_BYTES, STAGED_IMAGE_MS } from '../limits.ts'
import {
  assertPathInside,
  assertSafeStagedToken,
  getLocalStagedFilePath,
  imageTypeOf,
} from '../media-paths.ts'
import { readPictureFacts } from '../picture-thread.ts'

const refusal = (message: string) => new AppIpcError('VALIDATION_FAILED', message)
const unsupported = () => refusal('Unsupported image format.')

/**
 * Takes a copy of the picture that the author picks, so that a page can show it before anything refers to
 * it. `chooseFile` answers undefined when the author cancelled.
 */
export async function stageUploadedImage(
  purpose: ImagePurpose,
  chooseFile: () => Promise<string | undefined>,
  env: Env = systemEnv,
): Promise<StagedImage | null> {
  const paths = localDataPaths()
  const picked = await chooseFile()
  if (!picked) return null
  const extension = extname(picked).toLowerCase()
  const mimeType = imageTypeOf(extension)
  if (!mimeType) throw unsupported()
  const file = await stat(picked)
  // A pipe or a device under such a name has no end.
  if (!file.isFile()) throw unsupported()
  if (file.size > MAX_IMAGE_BYTES) {
    throw refusal('Image file is too large. Maximum size is 15 MB.')
  }
  const bytes = await readFile(picked)
  // Names lie: a document called "cover.png" would stay a broken picture on the shelf for good.
  const { width, height } = await readPictureFacts(bytes).catch(() => {
    throw unsupported()
  })
  if (width * height > MAX_COVER_PIXELS) throw unsupported()

  const token = env.uuid().replaceAll('-', '')
  await writeDurableFile(getLocalStagedFilePath(token, extension, paths), bytes)
  const rendererUrl = mediaUrl('staged', token + extension)
  return { token, purpose, origin: 'upload', rendererUrl, mimeType, createdAt: env.now() }
}

interface StagedFile {
  path: string
  /** With its dot. */
  ext: string
}

export async function findStagedFile(
  token: string,
  paths: LocalDataPaths = localDataPaths(),
): Promise<StagedFile> {
  assertSafeStagedToken(token)
  const names = await readdir(paths.stagedMediaPath).catch(() => {
    throw new Error('Staged media directory not found.')
  })
  const name = names.find((entry) => stagedFileMatchesToken(entry, token))
  if (!name) throw new Error('Staged image not found.')
  const ext = extname(name)
  return { path: getLocalStagedFilePath(token, ext, paths), ext }
}

function stagedFileMatchesToken(name: string, token: string): boolean {
  return name.startsWith(`${token}.`) && imageTypeOf(name.slice(token.length)) !== undefined
}

export async function stagedFileSize(token: string): Promise<number> {
  return (await stat((await findStagedFile(token)).path)).size
}

export async function discardStagedImage(token: string): Promise<{ ok: true }> {
  assertSafeStagedToken(token)
  await findStagedFile(token)
    .then(({ path }) => rm(path))
    .catch(() => {
      // Gone already, or left to the sweep.
    })
  return { ok: true }
}

/** Copies of the store's objects that a program was still writing when it was killed. */
const HALF_WRITTEN = /\.tmp(-|$)/

/** Deletes what was picked but never used, or never written to its end, and answers how many files that were. */
export async function sweepStaleStagedMedia(
  maxAgeMs: number = STAGED_IMAGE_MS,
  paths: LocalDataPaths = localDataPaths(),
  env: Env = systemEnv,
): Promise<number> {
  const namesIn = (folder: string) => readdir(folder).catch((): string[] => [])
  const copies = join(paths.mediaCachePath, 'r2')
  const files = [
    ...(await namesIn(paths.stagedMediaPath)).map((name) => join(paths.stagedMediaPath, name)),
    ...(await namesIn(copies)).filter((name) => HALF_WRITTEN.test(name)).map((name) => join(copies, name)),
  ]
  let removed = 0
  for (const file of files) {
    try {
      const path = assertPathInside(paths.accountDataRoot, file)
      if ((await stat(path)).mtimeMs >= env.now() - maxAgeMs) continue
      await rm(path)
      removed += 1
    } catch {
      // One that cannot be deleted now is tried again at the next start.
    }
  }
  return removed
}
