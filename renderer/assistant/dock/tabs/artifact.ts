import type { AssetType } from '../../../../shared/story/index.ts'

/**
 * Something that can be looked at beside the conversation. Each kind has a viewer; what has none gets no link. Titles are
 * those that were known when the link was made: the viewer knows better.
 */
export type ArtifactTabRef =
  | { kind: 'chapter'; chapterId: string; projectId?: string; title?: string; change?: WrittenChange }
  | { kind: 'asset'; assetId: string; name: string; projectId?: string; assetType?: AssetType }
  | { kind: 'plotline'; plotlineId: string; name: string; projectId: string }
  /** One node alone, or the whole outline with several of them marked. */
  | { kind: 'outline'; nodeIds: readonly string[]; title?: string; projectId: string }
  /** Of an ended plan only the call that made it knows. */
  | { kind: 'plan'; batchId: string; toolInstanceId?: string; projectId?: string }
  | { kind: 'brief'; sessionId: string }
  /** What one answer has made of a kind. */
  | { kind: 'collection'; id: string; title: string; entries: readonly ArtifactTabRef[] }

/** A call that has written a text, by which its change can be shown and undone. */
export interface WrittenChange {
  runId: string
  toolInstanceId: string
}

/** Two references with the same key open the same tab. */
export function tabKey(ref: ArtifactTabRef): string {
  switch (ref.kind) {
    case 'chapter':
      return `chapter:${ref.chapterId}`
    case 'asset':
      return `asset:${ref.assetId}`
    case 'plotline':
      return `plotline:${ref.plotlineId}`
    case 'outline':
      return `outline:${ref.nodeIds.toSorted().join()}`
    case 'plan':
      return 'plan'
    case 'brief':
      return `brief:${ref.sessionId}`
    case 'collection':
      return `collection:${ref.id}`
  }
}
