/*
 * Turns a reference in a message into one that the dock can open. `refOf` translates by type, and
 * the exported function then holds back whatever has no registered kind, so callers get either
 * something that can be shown or undefined.
 */
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { withoutTime } from '../../../shared/research/index.ts'
import { artifactKind, type ArtifactTabRef } from '../artifact-kinds.ts'

/** What a message points at, as the dock shows it; undefined for what has no viewer. */
export function artifactRefForTaskReference(reference: AiAgentTaskReference): ArtifactTabRef | undefined {
  const ref = refOf(reference)
  // The last operand is the result, so the reference itself comes back once its kind is found.
  return ref && artifactKind(ref) && ref
}

function refOf(reference: AiAgentTaskReference): ArtifactTabRef | undefined {
  switch (reference.type) {
    case 'chapter':
      return {
        kind: 'chapter',
        id: reference.chapterId,
        projectId: reference.projectId,
        title: reference.label,
      }
    // Its label is the passage.
    case 'selection':
      // Leads to the whole chapter and leaves the title out, since the quoted passage would
      // otherwise name the tab.
      return { kind: 'chapter', id: reference.chapterId, projectId: reference.projectId }
    case 'asset':
      return { kind: 'asset', id: reference.assetId, projectId: reference.projectId, title: reference.label }
    case 'outline':
      return {
        kind: 'outline',
        id: reference.outlineId,
        projectId: reference.projectId,
        title: reference.label,
      }
    case 'template':
      return { kind: 'template', id: reference.templateId, title: reference.label }
    case 'research_report':
      return { kind: 'report', id: reference.reportId, title: withoutTime(reference.label) }
    // These types end in undefined before any kind is looked up.
    case 'project':
    case 'reference_project':
    case 'latest_written_chapter':
    case 'research_source':
    case 'deconstruction':
      return undefined
  }
}
