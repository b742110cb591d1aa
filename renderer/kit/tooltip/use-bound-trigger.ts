import { useLayoutEffect } from 'react'
import type { TooltipBinding } from './use-tooltip.tsx'

/**
 * Binds a tooltip to an element that somebody else draws. It is looked up after every render: a button may have
 * become a link since, and the tooltip would stay with an element that is gone.
 */
export function useBoundTrigger(bind: TooltipBinding['ref'], findTrigger: () => Element | null): void {
  useLayoutEffect(() => bind(findTrigger()))
  useLayoutEffect(() => () => bind(null), [bind])
}
