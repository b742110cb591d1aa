import { dirname } from 'node:path'
import { z } from 'zod'
import type { ResetRevocation } from '../../../shared/device/index.ts'
import type { ResetFiles } from './reset-files.ts'

/** A random UUID, and nothing that could name another folder. */
export const RESET_ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/

const ofEveryPhase = {
  version: z.literal(1),
  resetId: z.string().regex(RESET_ID),
}
const afterPhase = {
  /** What became of the session in the cloud; "pending" until that is known. */
  revocation: z.enum(['pending', 'confirmed', 'unconfirmed', 'not_authenticated']),
  /** Whether the author has read what became of the reset. */
  notice: z.enum(['pending', 'acknowledged']),
}
const markerSchema = z.discriminatedUnion('phase', [
  /** The reset is decided, and the data still in its place. */
  z.strictObject({ ...ofEveryPhase, phase: z.literal('armed'), ...afterPhase }),
  /** The data has been moved away. */
  z.strictObject({ ...ofEveryPhase, phase: z.literal('detached'), ...afterPhase }),
  /** It could not be moved, and stays in use. */
  z.strictObject({
    ...ofEveryPhase,
    phase: z.literal('failed'),
    ...afterPhase,
    failureCode: z.enum(['profile_rename_failed', 'profile_busy']),
  }),
])

/** The journal of a reset. It outlives the program that has decided on it and tells the next one what to do. */
export type ResetMarker = z.infer<typeof markerSchema>
export type ArmedResetMarker = Extract<ResetMarker, { phase: 'armed' }>
export type FailedResetMarker = Extract<ResetMarker, { phase: 'failed' }>

export function parseResetMarker(text: string): ResetMarker | undefined {
  try {
    return markerSchema.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}

/** After a crash the file holds either this marker or the one before. */
export function writeResetMarker(files: ResetFiles, path: string, marker: ResetMarker): void {
  const folder = dirname(path)
  const temporary = `${path}.new`
  files.makeFolder(folder)
  try {
    files.writeFlushed(temporary, `${JSON.stringify(marker)}\n`)
    files.rename(temporary, path)
  } catch (error) {
    try {
      files.remove(temporary)
    } catch {
      // The next marker writes over it.
    }
    throw error
  }
  files.flushFolder(folder)
}

/** What was never recorded has not been confirmed. */
export const reportedRevocation = ({ revocation }: ResetMarker): ResetRevocation =>
  revocation === 'pending' ? 'unconfirmed' : revocation
