/** The browser may report the end a little late. */
const BUFFER_MS = 50

/**
 * Calls back once when a property of an element has reached its value: at once where nothing moves, else with
 * the end of its transition, or after the time that it should have taken. Answers the function that gives up.
 */
export function waitForTransition(
  element: HTMLElement | null,
  property: string,
  complete: () => void,
): () => void {
  const duration = element ? transitionTime(element, property) : 0
  if (!element || duration <= 0) {
    complete()
    return () => undefined
  }
  const stop = new AbortController()
  const { signal } = stop
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    stop.abort()
    clearTimeout(timer)
  }
  const finish = () => {
    cancel()
    complete()
  }
  const hear = (event: TransitionEvent) => {
    if (event.target !== element || event.propertyName !== property) return
    // A movement that takes the place of another cancels that one, and goes on itself.
    if (event.type === 'transitioncancel' && isMoving(element, property)) return
    finish()
  }
  element.addEventListener('transitionend', hear, { signal })
  element.addEventListener('transitioncancel', hear, { signal })
  // Without a readable time only the browser knows.
  if (!Number.isNaN(duration)) timer = setTimeout(finish, duration + BUFFER_MS)
  return cancel
}

function isMoving(element: HTMLElement, property: string): boolean {
  return element
    .getAnimations()
    .some((animation) => animation instanceof CSSTransition && animation.transitionProperty === property)
}

/** The longest time that the property takes, in milliseconds. */
function transitionTime(element: HTMLElement, property: string): number {
  const style = getComputedStyle(element)
  const list = (text: string) => text.split(',').map((part) => part.trim())
  const properties = list(style.transitionProperty)
  if (style.transition === 'none' || properties.every((name) => name === 'none')) return 0
  const durations = list(style.transitionDuration).map(toMilliseconds)
  const delays = list(style.transitionDelay).map(toMilliseconds)
  const times = properties.map((name, index) => {
    if (name !== property && name !== 'all') return 0
    return (durations[index % durations.length] ?? 0) + (delays[index % delays.length] ?? 0)
  })
  return Math.max(...times)
}

function toMilliseconds(time: string): number {
  return Number.parseFloat(time) * (time.endsWith('ms') ? 1 : 1000)
}
