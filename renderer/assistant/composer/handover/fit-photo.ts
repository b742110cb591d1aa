import { MAX_ASSISTANT_IMAGE_SIDE, MAX_IMAGE_IMPORT_BYTES } from '../../../../shared/media/index.ts'
import type { WantedPhoto } from './photo-worker.ts'

/** More than this the picture store doesn't decode. */
const MAX_PIXELS = 20_000_000
/**
 * Within its first bytes nearly every photo says how large it is. Were the page given all of them, it would stand still for
 * as long as the browser copies a large one.
 */
const HEAD_BYTES = 256 << 10

/**
 * Phones take photos that are too large for the picture store: such a one is drawn smaller first. Whatever else is too
 * large stays as it is, and the store says so.
 */
export async function fitPhoto(file: File): Promise<Blob> {
  if (file.type !== 'image/jpeg') return file
  const size = (await sizeOf(file.slice(0, HEAD_BYTES, file.type))) ?? (await sizeOf(file))
  if (!size) return file
  const { width, height } = size
  if (file.size <= MAX_IMAGE_IMPORT_BYTES && width * height <= MAX_PIXELS) return file
  const scale = Math.min(1, MAX_ASSISTANT_IMAGE_SIDE / Math.max(width, height))
  return await drawn({ file, width: Math.round(width * scale), height: Math.round(height * scale) })
}

async function drawn(wanted: WantedPhoto): Promise<Blob> {
  const worker = new Worker(new URL('./photo-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      worker.addEventListener('message', ({ data }: MessageEvent<Blob>) => resolve(data))
      worker.addEventListener('error', ({ message }) => reject(new Error(message)))
      worker.postMessage(wanted)
    })
  } finally {
    worker.terminate()
  }
}

/** Nothing is decoded for it. Undefined for what is no picture, or not enough of one. */
async function sizeOf(photo: Blob): Promise<{ width: number; height: number } | undefined> {
  const address = URL.createObjectURL(photo)
  const image = new Image()
  try {
    return await new Promise((resolve) => {
      image.addEventListener('load', () =>
        resolve({ width: image.naturalWidth, height: image.naturalHeight }),
      )
      image.addEventListener('error', () => resolve(undefined))
      image.src = address
    })
  } finally {
    URL.revokeObjectURL(address)
  }
}
