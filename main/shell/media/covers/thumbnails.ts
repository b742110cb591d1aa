import { constants } from 'node:fs'
import { access, readFile, rm } from 'node:fs/promises'
import { parseThumbnailVariant } from '../../../../shared/media/index.ts'
import { warnErrorMetadata, writeDurableFile } from '../../../runtime/index.ts'
import { MAX_COVER_PIXELS, THUMBNAIL_SIDE } from '../limits.ts'
import { renderPicture } from '../picture-thread.ts'

const SUFFIX = '.thumbnail.webp'

export function deriveThumbnailPath(path: string): string {
  return path + SUFFIX
}

/** Thumbnails are made on every device, so none is ever uploaded. */
export function isThumbnailFilename(name: string): boolean {
  return name.endsWith(SUFFIX)
}

export async function unlinkSiblingThumbnail(path: string): Promise<void> {
  const thumbnailPath = deriveThumbnailPath(path)
  const remove = () => rm(thumbnailPath, { force: true }).catch(() => {})
  await remove()
  // One that is being made would otherwise outlive its picture.
  void pending.get(thumbnailPath)?.then(remove)
}

interface ThumbnailJob {
  fullPath: string
  thumbnailPath: string
  resize?: (path: string) => Promise<Uint8Array>
}

async function generateThumbnail({
  fullPath,
  thumbnailPath,
  resize = defaultResize,
}: ThumbnailJob): Promise<void> {
  await writeDurableFile(thumbnailPath, await resize(fullPath))
}

/** A damaged picture may still show most of itself, as it does in the page. */
async function defaultResize(path: string): Promise<Uint8Array> {
  const { bytes } = await renderPicture(await readFile(path), {
    decode: { limitInputPixels: MAX_COVER_PIXELS, failOn: 'none' },
    resize: { width: THUMBNAIL_SIDE, height: THUMBNAIL_SIDE, fit: 'outside', withoutEnlargement: true },
    webp: { quality: 82 },
  })
  return bytes
}

/** One thumbnail is made at a time, so a shelf of new covers leaves the machine to the author. */
let tail: Promise<void> = Promise.resolve()
const pending = new Map<string, Promise<void>>()

/** Never rejects. Whoever asks for a thumbnail that is on its way waits for that one. */
export function enqueueThumbnailGeneration(job: ThumbnailJob): Promise<void> {
  const known = pending.get(job.thumbnailPath)
  if (known) return known
  const run = tail
    .then(() => generateThumbnail(job))
    .catch((error: unknown) => warnErrorMetadata('[cover-thumbnails] thumbnail generation failed', error))
    .finally(() => pending.delete(job.thumbnailPath))
  pending.set(job.thumbnailPath, run)
  tail = run
  return run
}

export function scheduleThumbnailForOriginal(fullPath: string): Promise<void> {
  return enqueueThumbnailGeneration({ fullPath, thumbnailPath: deriveThumbnailPath(fullPath) })
}

/** The file that answers for a picture now. A missing thumbnail is made behind the answer, never before it. */
export async function resolveThumbnailServePath(fullPath: string, variant: string | null): Promise<string> {
  if (!parseThumbnailVariant(variant)) return fullPath
  const thumbnailPath = deriveThumbnailPath(fullPath)
  try {
    await access(thumbnailPath, constants.R_OK)
    return thumbnailPath
  } catch {
    void scheduleThumbnailForOriginal(fullPath)
    return fullPath
  }
}
