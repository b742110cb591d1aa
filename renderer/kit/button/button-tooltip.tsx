import { useDeferredValue, useLayoutEffect, type ReactNode, type RefObject } from 'react'
import { Tooltip } from '../tooltip/tooltip.tsx'
import { useTooltip } from '../tooltip/use-tooltip.tsx'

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

/** Shows the name of an icon to the eye only; as a description it would be read out a second time. */
function NameTooltip({ anchorRef, name }: { anchorRef: RefObject<HTMLElement | null>; name: string }) {
  const { ref, renderTooltip } = useTooltip()
  useLayoutEffect(() => {
    ref(anchorRef.current)
    return () => ref(null)
  }, [anchorRef, ref])
  return renderTooltip(name)
}
