import { connectNovelPorts } from '../novel/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import {
  rebuildRelationProjection,
  rebuildStateProjection,
  registerAssetLedgerHandlers,
  registerKnowledgeHandlers,
} from './ledger/index.ts'
import { registerPlotlineHandlers } from './plotlines/index.ts'
import { registerTimelineHandlers } from './timeline/index.ts'

/** What the story world does when the program reaches its steps. */
export const storySubsystem: Subsystem = {
  registerAssetHandlers: registerAssetLedgerHandlers,
  registerKnowledgeHandlers,
  registerPlotlineHandlers,
  registerTimelineHandlers,
}

connectNovelPorts({
  rebuildStoryProjections(connection, projectId) {
    rebuildRelationProjection(connection, projectId)
    rebuildStateProjection(connection, projectId)
  },
})
