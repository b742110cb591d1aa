import * as stylex from '@stylexjs/stylex'
import { lazy, Suspense, useRef, type CSSProperties, type Ref, type RefCallback, type RefObject } from 'react'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import { useTruncation } from './use-truncation.ts'

type TooltipPlacement = 'above' | 'below' | 'start' | 'end'

export interface Truncatable {
  maxLines?: number
  /** Whether text that is cut off shows itself whole in a tooltip, and on which side. */
  hasTruncateTooltip?: boolean | TooltipPlacement
}

// Most text is never cut off, and then needs no tooltip code.
const Tooltip = lazy(async () => ({ default: (await import('../text/pending-tooltip.tsx')).Tooltip }))

const styles = stylex.create({
  fullText: { display: 'block', overflowWrap: 'anywhere', whiteSpace: 'pre-line' },
})

/** What `Text` and `Heading` share: the measured reference, the clamp and the tooltip after the element. */
export function useTruncatedText<Element extends HTMLElement>(
  { maxLines = 0, hasTruncateTooltip = true }: Truncatable,
  ref: Ref<Element> | undefined,
  style: CSSProperties | undefined,
) {
  const anchorRef = useRef<HTMLElement>(null)
  const truncation = useTruncation({ maxLines })
  const mergedRef = useMergedRefs<HTMLElement>(ref as Ref<HTMLElement> | undefined, truncation.ref, anchorRef)
  const isExplained = maxLines > 0 && hasTruncateTooltip !== false && truncation.isTruncated
  return {
    ref: mergedRef as RefCallback<Element>,
    style: maxLines > 1 ? { ...style, WebkitLineClamp: maxLines } : style,
    tooltip: isExplained && (
      <Suspense fallback={null}>
        <Tooltip
          anchorRef={anchorRef as RefObject<HTMLElement>}
          placement={hasTruncateTooltip === true ? 'above' : hasTruncateTooltip}
          content={<span {...stylex.props(styles.fullText)}>{truncation.fullText}</span>}
        />
      </Suspense>
    ),
  }
}
