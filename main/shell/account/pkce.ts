/*
 * Draws a fresh random verifier and hashes its 43-character text, not the 32 raw bytes, into the
 * challenge.
 */
import { createHash, randomBytes } from 'node:crypto'

/** RFC 7636, method S256. */
export function createPkcePair(): { codeVerifier: string; codeChallenge: string } {
  const codeVerifier = randomBytes(32).toString('base64url')
  const codeChallenge = createHash('sha256').update(codeVerifier).digest('base64url')
  return { codeVerifier, codeChallenge }
}
