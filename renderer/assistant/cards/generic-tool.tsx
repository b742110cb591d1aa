import type { ReactNode } from 'react'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { FailureDetails } from './failure-details.tsx'
import { hasFailed } from './result.ts'
import { ToolDisclosure } from './tool-disclosure.tsx'

interface GenericToolProps {
  item: ToolItem
  /** What was wanted, where more is known than the tool's name. */
  label?: ReactNode
}

/** The card of every tool that has none of its own, and of what failed. It never shows a raw result. */
export function GenericToolRenderer({ item, label }: GenericToolProps) {
  const isFailed = hasFailed(item)
  return (
    <ToolDisclosure item={item} label={label} hasFailed={isFailed}>
      {isFailed && (
        <div className="mt-1 ps-5">
          <FailureDetails item={item} />
        </div>
      )}
    </ToolDisclosure>
  )
}
