import { MAX_ASSISTANT_IMAGE_BYTES, MAX_IMAGE_IMPORT_BYTES } from '../../../shared/media/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { ASSISTANT_IMAGE_BOX, MAX_ASSISTANT_INPUT_PIXELS } from './limits.ts'
import { readPictureFacts, type RenderedPicture, renderPicture } from './picture-thread.ts'

const refusal = (reason: 'IMAGE_TOO_LARGE' | 'IMAGE_FORMAT_UNSUPPORTED') =>
  new AppIpcError('VALIDATION_FAILED', reason)

const FORMATS: readonly string[] = ['png', 'jpeg', 'webp']

/**
 * The form in which a message keeps a picture: upright, WebP, and small enough that no picture can make a
 * request to a model large. What is too large to decode is refused before any of it is decoded.
 */
export async function normalizeAssistantImage(bytes: Uint8Array): Promise<RenderedPicture> {
  if (bytes.length === 0 || bytes.length > MAX_IMAGE_IMPORT_BYTES) throw refusal('IMAGE_TOO_LARGE')
  // The decoder would take the first frame for the whole picture.
  if (hasPngAnimation(bytes)) throw refusal('IMAGE_FORMAT_UNSUPPORTED')

  const { format, width, height, pages } = await readPictureFacts(bytes).catch(() => {
    throw refusal('IMAGE_FORMAT_UNSUPPORTED')
  })
  if (!FORMATS.includes(format) || (pages ?? 1) !== 1) throw refusal('IMAGE_FORMAT_UNSUPPORTED')
  if (width * height > MAX_ASSISTANT_INPUT_PIXELS) throw refusal('IMAGE_TOO_LARGE')

  const stored = await renderPicture(bytes, {
    decode: { limitInputPixels: MAX_ASSISTANT_INPUT_PIXELS, failOn: 'warning' },
    resize: { ...ASSISTANT_IMAGE_BOX, fit: 'inside', withoutEnlargement: true },
    webp: { quality: 90, effort: 4 },
  })
  if (stored.bytes.length > MAX_ASSISTANT_IMAGE_BYTES) throw refusal('IMAGE_TOO_LARGE')
  return stored
}

const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
/** Length, type and checksum, which every chunk has beside its data. */
const CHUNK_FRAME = 12
/** Compared as numbers: a file made of nothing but empty chunks holds most of a million of them. */
const [ANIMATION, IMAGE_DATA, END] = ['acTL', 'IDAT', 'IEND'].map((type) => Buffer.from(type).readUInt32BE())

/** An animation announces itself before the image data; the same chunk behind it means nothing. */
export function hasPngAnimation(bytes: Uint8Array): boolean {
  const png = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (!png.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) return false
  for (let at = PNG_SIGNATURE.length; at + CHUNK_FRAME <= png.length;) {
    const type = png.readUInt32BE(at + 4)
    if (type === ANIMATION) return true
    if (type === IMAGE_DATA || type === END) return false
    at += CHUNK_FRAME + png.readUInt32BE(at)
  }
  return false
}
