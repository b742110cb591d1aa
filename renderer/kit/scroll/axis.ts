/** Scroll positions and sizes are rounded differently at fractional zoom; a pixel is no overflow. */
export const SCROLL_OVERFLOW_TOLERANCE = 1

export type PhysicalAxis = 'x' | 'y'
export type LogicalAxis = 'inline' | 'block'

export interface AxisMapping {
  inline: PhysicalAxis
  block: PhysicalAxis
  /** Whether the logical axis runs against its physical one. */
  inlineReversed: boolean
  blockReversed: boolean
}

export interface AxisState {
  isScrollable: boolean
  atStart: boolean
  atEnd: boolean
}

/** An axis that cannot scroll shows everything, so it is at neither edge of anything. */
export const INACTIVE_AXIS: AxisState = { isScrollable: false, atStart: false, atEnd: false }

export function getLogicalAxisMapping(writingMode: string, direction: string): AxisMapping {
  const mode = writingMode.toLowerCase()
  const isRtl = direction === 'rtl'
  if (!mode.startsWith('vertical') && !mode.startsWith('sideways')) {
    return { inline: 'x', block: 'y', inlineReversed: isRtl, blockReversed: false }
  }
  return {
    inline: 'y',
    block: 'x',
    inlineReversed: mode === 'sideways-lr' ? !isRtl : isRtl,
    blockReversed: mode.endsWith('-rl'),
  }
}

interface AxisMetrics {
  client: number
  content: number
  offset: number
  overflow: string
}

/** The sizes of an element along a physical axis, or nothing while it has no box. */
function measure(element: HTMLElement, axis: PhysicalAxis): AxisMetrics | undefined {
  if (!element.isConnected || element.getClientRects().length === 0) return undefined
  const computed = getComputedStyle(element)
  return axis === 'x'
    ? {
        client: element.clientWidth,
        content: element.scrollWidth,
        offset: element.scrollLeft,
        overflow: computed.overflowX,
      }
    : {
        client: element.clientHeight,
        content: element.scrollHeight,
        offset: element.scrollTop,
        overflow: computed.overflowY,
      }
}

/** Whether the content is larger than the element, whatever the element does about it. */
export function measureOverflow(
  element: HTMLElement,
  axis: LogicalAxis,
  mapping: AxisMapping,
): boolean | undefined {
  const metrics = measure(element, mapping[axis])
  return metrics && metrics.content - metrics.client > SCROLL_OVERFLOW_TOLERANCE
}

const SCROLLING: ReadonlySet<string> = new Set(['auto', 'scroll', 'overlay'])

export function measureAxis(
  element: HTMLElement,
  axis: LogicalAxis,
  mapping: AxisMapping,
): AxisState | undefined {
  const metrics = measure(element, mapping[axis])
  if (!metrics) return undefined
  const maximum = metrics.content - metrics.client
  if (!SCROLLING.has(metrics.overflow) || maximum <= SCROLL_OVERFLOW_TOLERANCE) return INACTIVE_AXIS
  // Reversed axes report negative positions.
  const position = mapping[`${axis}Reversed`] ? Math.abs(metrics.offset) : metrics.offset
  const offset = Math.min(Math.max(position, 0), maximum)
  return {
    isScrollable: true,
    atStart: offset <= SCROLL_OVERFLOW_TOLERANCE,
    atEnd: offset >= maximum - SCROLL_OVERFLOW_TOLERANCE,
  }
}
