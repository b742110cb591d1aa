import { useDeferredValue, type ReactNode, type RefObject } from 'react'
import { NameTooltip } from '../tooltip/name-tooltip.tsx'
import { Tooltip } from '../tooltip/tooltip.tsx'

interface ButtonTooltipProps {
  anchorRef: RefObject<HTMLElement | null>
  label: string
  content: ReactNode
}

/** Comes right after the page has been painted: a window full of icon buttons must not wait for its tooltips. */
export function ButtonTooltip({ anchorRef, label, content }: ButtonTooltipProps) {
  const isPainted = useDeferredValue(true, false)
  if (!isPainted) return null
  if (content === label) return <NameTooltip anchorRef={anchorRef} name={label} />
  return <Tooltip anchorRef={anchorRef} content={content} />
}
