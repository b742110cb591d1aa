const waiting = new Set<Element>()
let isScheduled = false

/**
 * The reference of every spinner's ring. All rings that mount in one frame share one alignment, which pins
 * their animations to the origin of the page's timeline: whenever they were mounted, they turn together.
 */
export function syncRotationPhase(svg: SVGSVGElement | null): (() => void) | undefined {
  if (!svg || typeof svg.getAnimations !== 'function') return undefined
  waiting.add(svg)
  if (!isScheduled) {
    isScheduled = true
    requestAnimationFrame(pinRingsToTimelineOrigin)
  }
  return () => void waiting.delete(svg)
}

function pinRingsToTimelineOrigin() {
  for (const svg of waiting) {
    for (const animation of svg.getAnimations({ subtree: true })) {
      // A time to start at would set it going again.
      if (animation.playState !== 'paused') animation.startTime = 0
    }
  }
  waiting.clear()
  isScheduled = false
}
