/*
 * Hashes a value's stableStringify text, so equal texts share one digest.
 */
import { createHash } from 'node:crypto'
import { stableStringify } from '../../shared/json.ts'

export const digestOf = (value: unknown): string =>
  createHash('sha256').update(stableStringify(value)).digest('hex')
