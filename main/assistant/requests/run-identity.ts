/*
 * Bounds the ids that name a run and its session, and ties the two together.
 */
import { z } from 'zod'
import { AppIpcError } from '../../ipc/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { findRun, requireSession } from '../record/index.ts'

export const id = z.string().min(1).max(128)
export const run = z.object({ sessionId: id, runId: id })

export function assertRunBelongsToSession(connection: Connection, which: z.infer<typeof run>): void {
  requireSession(connection, which.sessionId)
  // An unknown run gives undefined here and fails like a foreign one.
  if (findRun(connection, which.runId)?.sessionId !== which.sessionId)
    throw new AppIpcError('NOT_FOUND', 'Run does not belong to the requested session.')
}
