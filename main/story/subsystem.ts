/*
 * Joins the story world to the program in two ways: an object with the registrations of its
 * request handlers, and the ports through which the novel side has story projections rebuilt. The
 * ports are connected as a side effect of loading the module, so a bare import is enough, which
 * the story helper for tests relies on.
 */
import { connectNovelPorts } from '../novel/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { registerAssetRecordHandlers } from './assets/index.ts'
import {
  rebuildRelationProjection,
  rebuildStateProjection,
  registerAssetLedgerHandlers,
  registerKnowledgeHandlers,
} from './ledger/index.ts'
import { registerMemoryHandlers } from './memories/index.ts'
import { registerMentionHandlers } from './mentions/index.ts'
import { registerPlotlineHandlers } from './plotlines/index.ts'
import { registerSnapshotHandlers } from './snapshots/index.ts'
import { registerTimelineHandlers } from './timeline/index.ts'

/** What the story world does when the program reaches its steps. */
export const storySubsystem: Subsystem = {
  registerAssetHandlers(getDatabase) {
    registerAssetRecordHandlers(getDatabase)
    registerAssetLedgerHandlers(getDatabase)
    registerMentionHandlers(getDatabase)
  },
  registerProjectHandlers: registerSnapshotHandlers,
  registerKnowledgeHandlers,
  registerMemoryHandlers,
  registerPlotlineHandlers,
  registerTimelineHandlers,
}

// Without `touched` both projections are rebuilt for the whole novel; with it, an empty list
// leaves its projection alone.
connectNovelPorts({
  rebuildStoryProjections(connection, projectId, touched) {
    // A list that names none would stand for all.
    if (!touched || touched.relationRefs.length > 0)
      rebuildRelationProjection(connection, projectId, touched?.relationRefs)
    if (!touched || touched.states.length > 0) rebuildStateProjection(connection, projectId, touched?.states)
  },
})
