import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { FailureDetails } from './failure-details.tsx'
import { hasFailed } from './result.ts'
import { ToolDisclosure } from './tool-disclosure.tsx'

/** The card of every tool that has none of its own. It never shows a raw result. */
export function GenericToolRenderer({ item }: { item: ToolItem }) {
  const isFailed = hasFailed(item)
  return (
    <ToolDisclosure item={item} hasFailed={isFailed}>
      {isFailed && (
        <div className="mt-1 ps-5">
          <FailureDetails item={item} />
        </div>
      )}
    </ToolDisclosure>
  )
}
