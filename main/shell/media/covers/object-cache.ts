import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { MEDIA_SCHEME, R2_HOST } from '../../../../shared/media/index.ts'
import {
  accountRuntime,
  flushFolder,
  type LocalDataPaths,
  localDataPaths,
  systemEnv,
} from '../../../runtime/index.ts'
import { MAX_R2_CACHE_BYTES, R2_FETCH_TIMEOUT_MS } from '../limits.ts'
import { assertPathInside } from '../media-paths.ts'
import { requestOwnedImageDownloadUrl } from './media-session.ts'

/** Begins the keys of pictures that are published, and not the account's own: the store can't be asked for them. */
export const PUBLISHED_COVERS = 'book-covers/cache/'

/** Names an object of the store. Files are named by its digest, so this only refuses what nobody wrote. */
function isSafeR2Key(key: string): boolean {
  return key !== '' && !key.startsWith('/') && !key.includes('..')
}

/** The key in an object-store address; null for every other address. */
export function parseR2PointerKey(pointerUrl: string): string | null {
  if (!URL.canParse(pointerUrl)) return null
  const { protocol, host, pathname } = new URL(pointerUrl)
  return protocol === `${MEDIA_SCHEME}:` && host === R2_HOST ? decodeObjectKey(pathname) : null
}

/** The key may be written as one component or with its slashes as they are. */
export function decodeObjectKey(pathname: string): string | null {
  try {
    const key = decodeURIComponent(pathname.replace(/^\/+/, ''))
    return isSafeR2Key(key) ? key : null
  } catch {
    return null
  }
}

/** Where this device keeps its copy of an object. */
export function getLocalR2CachePath(key: string, paths: LocalDataPaths = localDataPaths()): string {
  if (!isSafeR2Key(key)) throw new Error('Invalid R2 media key.')
  const dot = key.lastIndexOf('.')
  const extension =
    dot < 0
      ? '.png'
      : key
          .slice(dot)
          .toLowerCase()
          .replace(/[^.a-z0-9]/g, '')
  const name = createHash('sha256').update(key).digest('hex') + extension
  return assertPathInside(paths.accountDataRoot, join(paths.mediaCachePath, 'r2', name))
}

const fills = new Map<string, Promise<void>>()

/** Fetches an object that this device lacks. Whoever needs the same one at the same time waits for that fetch. */
export function fillR2Cache(key: string, cachePath: string): Promise<void> {
  // The next account must not be served by a fetch that the one before it began.
  const fill = `${accountRuntime.generation}:${key}`
  const running = fills.get(fill)
  if (running) return running
  const started = download(key, cachePath).finally(() => fills.delete(fill))
  fills.set(fill, started)
  return started
}

async function download(key: string, cachePath: string): Promise<void> {
  const address = await requestOwnedImageDownloadUrl(key)
  const response = await fetch(address, { signal: AbortSignal.timeout(R2_FETCH_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`image fetch failed with status ${response.status}`)
  const length = Number(response.headers.get('content-length') ?? Number.NaN)
  if (length > MAX_R2_CACHE_BYTES) {
    throw new Error(`image exceeds ${MAX_R2_CACHE_BYTES} bytes (content-length ${length})`)
  }
  if (!response.body) throw new Error('image fetch returned no body.')
  await writeLimited(response.body as ReadableStream<Uint8Array>, cachePath)
}

/** Never whole in memory; the file appears under its name only when all of it is on the disk. */
async function writeLimited(body: ReadableStream<Uint8Array>, path: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 })
  const temporary = `${path}.tmp-${systemEnv.uuid()}`
  try {
    await pipeline(
      Readable.fromWeb(body),
      limitBytes,
      createWriteStream(temporary, { flags: 'wx', mode: 0o600 }),
    )
    const file = await open(temporary, 'r+')
    await file.sync().finally(() => file.close())
    await rename(temporary, path)
    await flushFolder(dirname(path))
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

async function* limitBytes(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let count = 0
  for await (const chunk of chunks) {
    count += chunk.length
    if (count > MAX_R2_CACHE_BYTES) {
      throw new Error(`image exceeds ${MAX_R2_CACHE_BYTES} bytes (streamed ${count})`)
    }
    yield chunk
  }
}
