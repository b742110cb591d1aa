import { access, readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { PageAnswer } from '../../../desktop/index.ts'
import { accountRuntime, type LocalDataPaths, localDataPaths } from '../../runtime/index.ts'
import { assistantImages } from './assistant-images.ts'
import { decodeObjectKey, fillR2Cache, getLocalR2CachePath, PUBLISHED_COVERS } from './covers/object-cache.ts'
import { resolveThumbnailServePath } from './covers/thumbnails.ts'
import {
  getLocalAssetImagePath,
  getLocalMediaFilePath,
  getLocalStagedFilePath,
  imageTypeOf,
} from './media-paths.ts'
import { answerProfilePicture } from './profile-picture.ts'

const refusal = (status: number, text: string): PageAnswer => ({
  status,
  headers: { 'Content-Type': 'text/plain' },
  body: Buffer.from(text),
})
const INVALID_PATH = refusal(400, 'Invalid path')

/**
 * Answers a page that shows a picture of the account. Pages never learn where a file lies; what they ask for
 * is checked part by part, and only the account that is current when the request arrives is looked into.
 */
export function answerMediaRequest(url: URL): Promise<PageAnswer> {
  return accountRuntime.run(async () => {
    if (!accountRuntime.isAccessible) return refusal(403, 'Unavailable')
    try {
      const answer = Object.hasOwn(HOSTS, url.host) ? HOSTS[url.host] : undefined
      return answer ? await answer(url, localDataPaths()) : refusal(400, 'Invalid host')
    } catch {
      return refusal(400, 'Invalid media request')
    }
  })
}

type Host = (url: URL, paths: LocalDataPaths) => Promise<PageAnswer> | PageAnswer

const HOSTS: Record<string, Host> = {
  assistant: async ({ pathname }) => {
    const id = /^\/([0-9a-f]{64})\.webp$/.exec(pathname)?.[1]
    if (!id) return INVALID_PATH
    const body = await assistantImages().read(id)
    return { status: 200, headers: { 'Content-Type': 'image/webp', 'Cache-Control': 'no-store' }, body }
  },
  staged: ({ pathname }, paths) => {
    const [name] = segmentsOf(pathname)
    if (!name) return INVALID_PATH
    const dot = name.indexOf('.')
    const [token, extension] = dot < 0 ? [name, '.png'] : [name.slice(0, dot), name.slice(dot)]
    return serveFile(getLocalStagedFilePath(token, extension, paths))
  },
  project: (url, paths) => {
    const [projectId = '', folder, filename] = segmentsOf(url.pathname)
    if (folder !== 'covers' || !filename) return INVALID_PATH
    return serveRendition(getLocalMediaFilePath(projectId, filename, paths), url)
  },
  asset: (url, paths) => {
    const [assetId = '', folder, filename] = segmentsOf(url.pathname)
    if (folder !== 'images' || !filename) return INVALID_PATH
    return serveRendition(getLocalAssetImagePath(assetId, filename, paths), url)
  },
  profile: () => answerProfilePicture(),
  r2: async (url, paths) => {
    const key = decodeObjectKey(url.pathname)
    if (key === null) return INVALID_PATH
    const cachePath = getLocalR2CachePath(key, paths)
    if (key.startsWith(PUBLISHED_COVERS)) return serveFile(cachePath)
    try {
      await access(cachePath).catch(() => fillR2Cache(key, cachePath))
    } catch {
      return refusal(404, 'Cover unavailable')
    }
    return serveRendition(cachePath, url)
  },
}

const segmentsOf = (pathname: string) => pathname.split('/').filter(Boolean)

async function serveRendition(fullPath: string, { searchParams }: URL): Promise<PageAnswer> {
  const variant = searchParams.get('variant')
  const path = await resolveThumbnailServePath(fullPath, variant)
  // The full picture that stands in for a thumbnail must not keep the thumbnail away later.
  return serveFile(path, variant !== null && path === fullPath)
}

/** No file ever changes under its name, so a page may keep what it got for as long as it lives. */
async function serveFile(path: string, isStandIn = false): Promise<PageAnswer> {
  const mimeType = imageTypeOf(extname(path))
  let body: Uint8Array
  try {
    body = await readFile(path)
  } catch {
    return { status: 404 }
  }
  return {
    status: 200,
    headers: {
      'Content-Type': mimeType ?? 'application/octet-stream',
      'Cache-Control': isStandIn ? 'no-store' : 'private, max-age=31536000, immutable',
    },
    body,
  }
}
