import type { ToolReview } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { quillVane, type Read, useRead } from '../../../shell/index.ts'
import { useRunIdentity } from '../decisions/index.ts'

/** What tools write. */
const REVIEWED = [
  'novels',
  'outline',
  'prose',
  'assets',
  'relationships',
  'ledger',
  'plotlines',
  'memories',
  'templates',
] as const

/** What a call would change or has changed. It says so anew whenever the text may have become another one. */
export function useReview(item: ToolItem): Read<ToolReview> {
  const run = useRunIdentity()
  const { state, toolInstanceId = item.interaction?.interactionId } = item
  return useRead<ToolReview>(
    `tool-review:${toolInstanceId}:${state}`,
    async () =>
      toolInstanceId
        ? quillVane.getChapterToolPreview({ ...run, toolInstanceId })
        : { status: 'unavailable' },
    { shows: REVIEWED },
  )
}
