import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import type { ArtifactTabRef } from '../dock/index.ts'

/** What a message points at, as the dock shows it; undefined for what has no viewer. */
export function artifactRefForTaskReference(reference: AiAgentTaskReference): ArtifactTabRef | undefined {
  switch (reference.type) {
    case 'chapter':
      return {
        kind: 'chapter',
        chapterId: reference.chapterId,
        projectId: reference.projectId,
        title: reference.label,
      }
    // Its label is the passage.
    case 'selection':
      return { kind: 'chapter', chapterId: reference.chapterId, projectId: reference.projectId }
    case 'asset': {
      const { assetId, label, projectId } = reference
      return { kind: 'asset', assetId, name: label, ...(projectId && { projectId }) }
    }
    case 'outline':
      return {
        kind: 'outline',
        nodeIds: [reference.outlineId],
        projectId: reference.projectId,
        title: reference.label,
      }
    case 'project':
    case 'reference_project':
    case 'latest_written_chapter':
    case 'research_source':
    case 'research_report':
    case 'template':
    case 'deconstruction':
      return undefined
  }
}
