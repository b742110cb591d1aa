// Is a pointer held down right now? Kept from the first time that somebody may need to know.

let isHeld = false
let isTracking = false
const waiting = new Set<() => void>()

export function trackPresses(): void {
  if (isTracking) return
  isTracking = true
  const options = { capture: true, passive: true }
  const end = () => {
    isHeld = false
    // What the release itself does comes first.
    for (const act of waiting) setTimeout(act, 0)
    waiting.clear()
  }
  const start = () => {
    isHeld = true
    // Only from now on: it would hear each letter that somebody types.
    window.addEventListener('keydown', end, { ...options, once: true })
  }
  window.addEventListener('pointerdown', start, options)
  window.addEventListener('pointerup', end, options)
  window.addEventListener('pointercancel', end, options)
  // A release outside the program may never be heard of; this, or a key, then stands in for it.
  window.addEventListener('blur', end)
}

/** Whether a pointer is held down; `act` then runs once it is released. */
export function waitForRelease(act: () => void): boolean {
  if (isHeld) waiting.add(act)
  return isHeld
}
