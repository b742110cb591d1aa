import { createHash } from 'node:crypto'

export const sha256 = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex')

/** The bytes of whatever the database or a page hands over, without a copy where there is a buffer. */
export function bytesToU8(value: Uint8Array | ArrayBuffer | readonly number[]): Uint8Array {
  if (value instanceof Uint8Array) return value
  return new Uint8Array(value)
}

export function bytesToBase64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
}

export const base64ToBytes = (text: string): Uint8Array => new Uint8Array(Buffer.from(text, 'base64'))
