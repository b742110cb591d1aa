import type { AiProposal, AssetSummary, AssetTextMatch } from '../../shared/novel/index.ts'
import type { SyncRunStatus } from '../../shared/sync/chapter-sync-status.ts'
import type { Connection } from '../runtime/index.ts'

/**
 * What the novels ask of subjects that come after them. Until its subject connects, a port gives the neutral
 * answer below.
 */
export interface NovelPorts {
  /** Folds the present relations and states of a novel anew: at each start, and in a write that deletes chapters. */
  rebuildStoryProjections(connection: Connection, projectId: string): void
  /** Queues the deletion of a chapter's copy in the cloud, if there is one, in the same write. */
  enqueueChapterDeletion(connection: Connection, chapter: { chapterId: string; projectId: string }): void
  /** How the last cloud sync of a chapter failed; null when it did not. */
  readChapterSyncFailure(connection: Connection, chapterId: string): SyncRunStatus | null
  /** What the assistant suggests on the home page. */
  listAiProposals(connection: Connection): AiProposal[]
  /** What the story world knows of a novel, for the pages that show it beside the chapters. */
  listAssets(connection: Connection, projectId: string): AssetSummary[]
  listMentionedAssets(connection: Connection, projectId: string, chapterId: string): AssetSummary[]
  matchAssetsForText(
    connection: Connection,
    input: { projectId: string; chapterId: string; text: string; limit: number },
  ): AssetTextMatch[]
  /** The relations around one asset, one step far. */
  getAssetRelationshipGraph(connection: Connection, centerAssetId: string): unknown
  listAgentMemories(connection: Connection, projectId: string): unknown[]
  /** The running program. */
  application?: {
    version: string
    openFolder(path: string): Promise<void>
    /** Asks the author for one file, over the given window; undefined when they cancelled. */
    chooseFile(extensions: readonly string[], windowId: string): Promise<string | undefined>
  }
}

export const novelPorts: NovelPorts = {
  rebuildStoryProjections: () => {},
  enqueueChapterDeletion: () => {},
  readChapterSyncFailure: () => null,
  listAiProposals: () => [],
  listAssets: () => [],
  listMentionedAssets: () => [],
  matchAssetsForText: () => [],
  getAssetRelationshipGraph: () => null,
  listAgentMemories: () => [],
}

const connected = new Set<string>()

/** Called once per port, while the program is loading. */
export function connectNovelPorts(ports: Partial<NovelPorts>): void {
  for (const name of Object.keys(ports)) {
    if (connected.has(name)) throw new Error(`The port ${name} of the novel is connected twice.`)
    connected.add(name)
  }
  Object.assign(novelPorts, ports)
}
