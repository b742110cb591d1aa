import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'

/** 256 bits that fit into an address. */
export function newSecret(): string {
  return randomBytes(32).toString('base64url')
}

export function digest(text: string): Buffer {
  return createHash('sha256').update(text).digest()
}

/** Always the same UUID for the same text. */
export function uuidOf(text: string): string {
  const bytes = digest(text).subarray(0, 16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x80
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** What `text` looks like under PKCE's method S256. */
export function codeChallengeOf(codeVerifier: string): string {
  return digest(codeVerifier).toString('base64url')
}

export function sign(text: string, key: string): string {
  return createHmac('sha256', key).update(text).digest('base64url')
}

/** Takes the same time wherever the texts differ. */
export function isSameSecret(one: string, other: string): boolean {
  return timingSafeEqual(digest(one), digest(other))
}
