import { MAX_ASSISTANT_IMAGE_SIDE, MAX_IMAGE_IMPORT_BYTES } from '../../../../shared/media/index.ts'
import type { WantedPhoto } from './photo-worker.ts'

/** More than this the picture store doesn't decode. */
const MAX_PIXELS = 20_000_000

/**
 * Phones take photos that are too large for the picture store: such a one is drawn smaller first. Whatever else is too
 * large stays as it is, and the store says so.
 */
export async function fitPhoto(file: File): Promise<Blob> {
  if (file.type !== 'image/jpeg') return file
  const { width, height } = await sizeOf(file)
  const isFitting = file.size <= MAX_IMAGE_IMPORT_BYTES && width * height <= MAX_PIXELS
  if (isFitting || width === 0) return file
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

/** Nothing is decoded for it. */
async function sizeOf(file: File): Promise<{ width: number; height: number }> {
  const address = URL.createObjectURL(file)
  const image = new Image()
  try {
    return await new Promise((resolve) => {
      image.addEventListener('load', () =>
        resolve({ width: image.naturalWidth, height: image.naturalHeight }),
      )
      image.addEventListener('error', () => resolve({ width: 0, height: 0 }))
      image.src = address
    })
  } finally {
    URL.revokeObjectURL(address)
  }
}
