import { lazy, Suspense, useRef, type CSSProperties, type Ref, type RefCallback } from 'react'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import type { LayerPlacement } from '../layers/position.ts'
import { useTruncation } from './use-truncation.ts'

export interface Truncatable {
  maxLines?: number
  /** Whether text that is cut off shows itself whole in a tooltip, and on which side. */
  hasTruncateTooltip?: boolean | LayerPlacement
}

// Most text is never cut off, and then needs none of this.
const TruncationTooltip = lazy(() => import('./truncation-tooltip.tsx'))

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
        <TruncationTooltip
          anchorRef={anchorRef}
          placement={hasTruncateTooltip === true ? 'above' : hasTruncateTooltip}
          fullText={truncation.fullText}
        />
      </Suspense>
    ),
  }
}
