import type { RefObject } from 'react'
import { useBoundTrigger } from './use-bound-trigger.ts'
import { useTooltip } from './use-tooltip.tsx'

interface NameTooltipProps {
  anchorRef: RefObject<HTMLElement | null>
  name: string
}

/** Shows the name of something drawn to the eye only; as a description it would be read out a second time. */
export function NameTooltip({ anchorRef, name }: NameTooltipProps) {
  const { ref, renderTooltip } = useTooltip({ focusTrigger: 'always' })
  useBoundTrigger(ref, () => anchorRef.current)
  return renderTooltip(name)
}
