import { readFile, rm } from 'node:fs/promises'
import { MEDIA_SCHEME, mediaUrl, objectUrl, R2_HOST } from '../../../../shared/media/index.ts'
import { type LocalDataPaths, localDataPaths, systemEnv, writeDurableFile } from '../../../runtime/index.ts'
import { sha256 } from '../assistant-images.ts'
import {
  getLocalAssetImagePath,
  getLocalMediaFilePath,
  imageTypeOf,
  isSafeMediaFile,
} from '../media-paths.ts'
import { getLocalR2CachePath, parseR2PointerKey } from './object-cache.ts'
import { findStagedFile } from './staged-images.ts'
import { scheduleThumbnailForOriginal, unlinkSiblingThumbnail } from './thumbnails.ts'

/** "images/<user id>/<SHA-256 of the bytes>.<ext>": the store derives the same from whoever uploads them. */
export type MediaObjectKey = `images/${string}/${string}`

/** What the object store is told of a picture that is waiting to be uploaded. */
export interface MediaUpload {
  storageKey: MediaObjectKey
  cachePath: string
  /** Without its dot. */
  ext: string
  contentHash: string
  sizeBytes: number
  contentType: string
}

/** A cover that can be shown under `url` as soon as `writeCache` is done. */
export interface PreparedCover {
  url: string
  upload?: MediaUpload
  writeCache?: () => Promise<void>
}

/** Keeps the picked picture with its novel, on this device alone. Answers its address. */
export async function commitStagedProjectCover(projectId: string, token: string): Promise<string> {
  const filename = await copyStagedFile(token, (name, paths) => getLocalMediaFilePath(projectId, name, paths))
  return mediaUrl('project', projectId, 'covers', filename)
}

export async function commitStagedAssetCover(assetId: string, token: string): Promise<string> {
  const filename = await copyStagedFile(token, (name, paths) => getLocalAssetImagePath(assetId, name, paths))
  return mediaUrl('asset', assetId, 'images', filename)
}

async function copyStagedFile(
  token: string,
  pathOf: (filename: string, paths: LocalDataPaths) => string,
): Promise<string> {
  // Asked once: by the end of the copy another account may be signed in.
  const paths = localDataPaths()
  const { path, ext } = await findStagedFile(token, paths)
  const filename = systemEnv.uuid() + ext
  const target = pathOf(filename, paths)
  await writeDurableFile(target, await readFile(path))
  void scheduleThumbnailForOriginal(target)
  return filename
}

/** Makes the picked picture ready for the account's object store. Nothing is written yet. */
export async function prepareImportedCoverToR2(
  token: string,
  userId: string,
): Promise<Required<PreparedCover>> {
  const paths = localDataPaths()
  const staged = await findStagedFile(token, paths)
  const bytes = await readFile(staged.path)
  const contentHash = await sha256(bytes)
  const storageKey: MediaObjectKey = `images/${userId}/${contentHash}${staged.ext}`
  const cachePath = getLocalR2CachePath(storageKey, paths)
  return {
    url: objectUrl(storageKey),
    upload: {
      storageKey,
      cachePath,
      ext: staged.ext.slice(1),
      contentHash,
      sizeBytes: bytes.length,
      contentType: imageTypeOf(staged.ext) ?? 'image/png',
    },
    // Until the upload this file is the only copy, and whatever it holds is what will be uploaded.
    writeCache: async () => {
      await writeDurableFile(cachePath, bytes)
      void scheduleThumbnailForOriginal(cachePath)
    },
  }
}

/** Deletes this device's file behind an address, if it is one that a cover or an asset can have. */
export async function removeOwnedMedia(url: string, paths: LocalDataPaths = localDataPaths()): Promise<void> {
  const path = ownedMediaPath(new URL(url), paths)
  if (!path) return
  await rm(path, { force: true }).catch(() => {})
  await unlinkSiblingThumbnail(path)
}

function ownedMediaPath(url: URL, paths: LocalDataPaths): string | undefined {
  if (url.protocol !== `${MEDIA_SCHEME}:`) return undefined
  if (url.host === R2_HOST) {
    const key = parseR2PointerKey(url.href)
    return key === null ? undefined : getLocalR2CachePath(key, paths)
  }
  const [owner = '', folder, filename = ''] = url.pathname.split('/').filter(Boolean)
  if (!isSafeMediaFile(owner, filename)) return undefined
  if (url.host === 'project' && folder === 'covers') return getLocalMediaFilePath(owner, filename, paths)
  if (url.host === 'asset' && folder === 'images') return getLocalAssetImagePath(owner, filename, paths)
  return undefined
}
