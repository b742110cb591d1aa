/*
 * Puts the full text into a tooltip at the anchor, as a default export because `lazy` in
 * `truncated-text.tsx` loads it that way.
 */
import * as stylex from '@stylexjs/stylex'
import type { RefObject } from 'react'
import type { LayerPlacement } from '../layers/position.ts'
import { Tooltip } from '../tooltip/tooltip.tsx'

/**
 * `pre-line` keeps the text's line breaks, and `anywhere` lets a long word break where it would
 * stick out.
 */
const styles = stylex.create({
  fullText: { display: 'block', overflowWrap: 'anywhere', whiteSpace: 'pre-line' },
})

interface TruncationTooltipProps {
  anchorRef: RefObject<HTMLElement | null>
  placement: LayerPlacement
  fullText: string
}

/** Shows a text whole that is cut off on the page. */
export default function TruncationTooltip({ anchorRef, placement, fullText }: TruncationTooltipProps) {
  return (
    <Tooltip
      anchorRef={anchorRef}
      placement={placement}
      content={<span {...stylex.props(styles.fullText)}>{fullText}</span>}
    />
  )
}
