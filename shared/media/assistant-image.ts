import { isRecord } from '../json.ts'
import { mediaUrl } from './addresses.ts'

/** The largest picture that may be attached to a message, as the author picked it. */
export const MAX_IMAGE_IMPORT_BYTES = 10 * 1024 * 1024
/** What is kept of it: one WebP image within this many bytes and pixels a side. */
export const MAX_ASSISTANT_IMAGE_BYTES = 2 * 1024 * 1024
export const MAX_ASSISTANT_IMAGE_SIDE = 2048
export const MAX_IMAGE_NAME_LENGTH = 160

/** The SHA-256 of the stored bytes. */
const ASSISTANT_IMAGE_ID = /^[0-9a-f]{64}$/

/** A picture attached to a message; messages keep this record, never the bytes. */
export interface AssistantImageReference {
  id: string
  name: string
  url: string
  mimeType: 'image/webp'
  width: number
  height: number
  byteLength: number
}

export function isAssistantImageId(value: unknown): value is string {
  return typeof value === 'string' && ASSISTANT_IMAGE_ID.test(value)
}

export function assistantImageUrl(id: string): string {
  if (!isAssistantImageId(id)) throw new Error('Invalid image reference.')
  return mediaUrl('assistant', `${id}.webp`)
}

/** Undefined for every address that is not one of the above. */
export function assistantImageIdOf(url: string): string | undefined {
  const id = url.slice(ADDRESS_START.length, -'.webp'.length)
  return isAssistantImageId(id) && url === assistantImageUrl(id) ? id : undefined
}

const ADDRESS_START = mediaUrl('assistant', '')

/**
 * The references in a stored or received list; each invalid entry is dropped by itself. The address is made
 * from the id, so nothing that was stored can lead a page elsewhere.
 */
export function parseAssistantImages(value: unknown): AssistantImageReference[] {
  return Array.isArray(value) ? value.flatMap((entry) => parseAssistantImage(entry) ?? []) : []
}

function parseAssistantImage(entry: unknown): AssistantImageReference | undefined {
  if (!isRecord(entry)) return undefined
  const { id, name, mimeType, width, height, byteLength } = entry
  if (!isAssistantImageId(id) || mimeType !== 'image/webp') return undefined
  if (typeof name !== 'string' || name.length > MAX_IMAGE_NAME_LENGTH) return undefined
  if (!isCountUpTo(width, MAX_ASSISTANT_IMAGE_SIDE) || !isCountUpTo(height, MAX_ASSISTANT_IMAGE_SIDE)) {
    return undefined
  }
  if (!isCountUpTo(byteLength, MAX_ASSISTANT_IMAGE_BYTES)) return undefined
  return { id, name, url: assistantImageUrl(id), mimeType, width, height, byteLength }
}

function isCountUpTo(value: unknown, most: number): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 1 && value <= most
}
