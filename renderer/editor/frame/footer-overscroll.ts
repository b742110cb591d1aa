/** Milliseconds without a wheel after which the next one begins a new gesture. */
const GESTURE_RESET_MS = 240
/** Pixels that the author scrolls past the end before the drawer begins to show. */
const ACTIVATION_PX = 60
const PULL_RESISTANCE = 0.4

interface FooterOverscroll {
  budget: number
  /** How far the drawer is out, in pixels. */
  reveal: number
  lastTime: number
}

export const closedFooter = (): FooterOverscroll => ({ budget: 0, reveal: 0, lastTime: 0 })

/** Moves the drawer by one turn of the wheel, and answers how far it is out then. */
export function applyFooterOverscroll(
  state: FooterOverscroll,
  deltaY: number,
  footerHeight: number,
  time: number,
): number {
  if (time - state.lastTime > GESTURE_RESET_MS) state.budget = 0
  state.lastTime = time
  if (deltaY > 0 && state.reveal <= 0) {
    state.budget += deltaY
    state.reveal = Math.min(footerHeight, Math.max(0, (state.budget - ACTIVATION_PX) * PULL_RESISTANCE))
  } else if (deltaY > 0) {
    state.reveal = Math.min(footerHeight, state.reveal + deltaY * PULL_RESISTANCE)
  } else if (deltaY < 0) {
    state.reveal = Math.max(0, state.reveal + deltaY * PULL_RESISTANCE)
    if (state.reveal === 0) state.budget = 0
  }
  return state.reveal
}

export const shouldOpenFooter = (reveal: number, footerHeight: number): boolean =>
  reveal > 0 && reveal >= footerHeight / 2
