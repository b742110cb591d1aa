/** As long as this after the last key, the author is still typing. */
const PAUSE_MS = 800
/** The pet waits longer before it moves again. */
const REST_MS = 2000

/**
 * Nothing turns or pulses while the author types: while something does, each letter waits for the next tick of the
 * display, which takes twice as long. `page.css` stops whatever moves without end.
 */
export function keepStillWhileTyping(): void {
  const { dataset } = document.documentElement
  let pause: ReturnType<typeof setTimeout> | undefined
  let rest: ReturnType<typeof setTimeout> | undefined
  const note = ({ target }: KeyboardEvent) => {
    if (!(target instanceof HTMLElement) || !target.matches('input, textarea, [contenteditable="true"]'))
      return
    clearTimeout(pause)
    clearTimeout(rest)
    dataset.typing ??= ''
    dataset.typedLately ??= ''
    pause = setTimeout(() => delete dataset.typing, PAUSE_MS)
    rest = setTimeout(() => delete dataset.typedLately, REST_MS)
  }
  window.addEventListener('keydown', note, true)
}

/** What grows by itself grows a few times a second meanwhile. */
const STEP_MS = 250

/** Draws after so many milliseconds, or later while the author types. The result calls it off. */
export function drawAside(draw: () => void, delay = 0): () => void {
  const isTyping = document.documentElement.dataset.typing !== undefined
  let frame: number | undefined
  const timer = setTimeout(() => (frame = requestAnimationFrame(draw)), isTyping ? STEP_MS : delay)
  return () => {
    clearTimeout(timer)
    if (frame !== undefined) cancelAnimationFrame(frame)
  }
}
