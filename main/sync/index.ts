// Cloud sync: what the author writes here and on other computers comes together.
import { connectNovelPorts } from '../novel/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { connectPreferencePorts } from '../shell/index.ts'
import { pruneResolvedConflicts } from './conflicts/conflicts.ts'
import { registerMetadataSyncHandlers } from './health/handlers.ts'
import { registerHostedBatchHandlers } from './hosted/index.ts'
import {
  getActiveCloudSyncSessionManager,
  installCloudSync,
  lookThroughTrash,
  sendLastChanges,
} from './install.ts'
import { getVaultOwner } from './outbox/index.ts'
import { accountRows } from './rows/cycle.ts'
import { keepUnsentWords } from './rows/keep-unsent.ts'
import { readSyncFailure } from './runs/run-state.ts'
import { pullChapterTexts } from './texts/install.ts'

export const syncSubsystem: Subsystem = {
  installCloudSync,
  sendLastChanges,
  pruneResolvedConflicts,
  registerMetadataSyncHandlers,
  registerHostedBatchHandlers,
  onResume: lookThroughTrash,
}

connectPreferencePorts({
  // The manager is looked up at each change rather than once, because these ports are connected
  // while the module loads, when there need not be one yet. Without a manager the change is passed
  // over.
  cloudSyncChanged: () => void getActiveCloudSyncSessionManager()?.reevaluate(),
})

connectNovelPorts({
  keepUnsentWords,
  pullChapterTexts,
  // Looks for the nearest cause first: a failure of this chapter's own text, then one of the
  // account's rows as a whole. Null means that no recorded failure holds the text back, which is
  // also the answer while the data has no owner.
  readChapterSyncFailure(connection, chapterId) {
    const ownerUserId = getVaultOwner(connection)
    if (!ownerUserId) return null
    const ofText = readSyncFailure(connection, { ownerUserId, channel: 'yjs', scopeId: chapterId })
    if (ofText) return ofText
    const ofRows = readSyncFailure(connection, accountRows(ownerUserId))
    // A question that waits for its author keeps no text back.
    return ofRows?.failure === 'conflict' ? null : ofRows
  },
})
