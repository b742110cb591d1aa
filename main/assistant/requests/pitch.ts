/*
 * Answers two page requests: one reads the pitch brief of a session, the other tells whether
 * deleting a session would take an unconsumed brief with it.
 */
import { z } from 'zod'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import {
  listSessionIdsCarryingUnconsumedPitchBrief,
  listSessionTree,
  viewPitchBrief,
} from '../record/index.ts'

const inSession = z.object({ sessionId: z.string().min(1) })

export function registerPitchBriefHandlers(getDatabase: DatabaseAccessor): void {
  answer('pitchBriefGet', inSession, ({ sessionId }) =>
    getDatabase().read((db) => viewPitchBrief(db, sessionId)),
  )
  answer('pitchBriefSessionDeleteImpact', inSession, ({ sessionId }) =>
    getDatabase().read((db) => {
      const carrying = listSessionIdsCarryingUnconsumedPitchBrief(db)
      // One carrying session in the tree is enough for true; an empty tree gives false.
      return { deletesUnconsumedBrief: listSessionTree(db, sessionId).some((id) => carrying.has(id)) }
    }),
  )
}
