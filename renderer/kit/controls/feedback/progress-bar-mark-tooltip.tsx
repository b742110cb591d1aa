import { useLayoutEffect, type RefObject } from 'react'
import { useTooltip } from '../../tooltip/use-tooltip.tsx'

interface ProgressBarMarkTooltipProps {
  anchorRef: RefObject<HTMLElement | null>
  content: string
}

/** Shows a mark's name to the eye only; as a description it would be read out a second time. */
export default function ProgressBarMarkTooltip({ anchorRef, content }: ProgressBarMarkTooltipProps) {
  const { ref, renderTooltip } = useTooltip({ placement: 'above', focusTrigger: 'always' })
  useLayoutEffect(() => {
    ref(anchorRef.current)
    return () => ref(null)
  }, [anchorRef, ref])
  return renderTooltip(content)
}
