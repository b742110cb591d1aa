/** Messages for the developers of the kit and its pages. Only errors are written; warnings are for tests to hear. */

export function formatDevMessage(component: string, message: string): string {
  return `${component}: ${message}`
}

export function devError(component: string, message: string, ...extra: unknown[]): void {
  console.error(formatDevMessage(component, message), ...extra)
}

let hear: ((warning: string) => void) | undefined

/** In the program nobody listens. */
export function hearDevWarnings(listener: (warning: string) => void): void {
  hear = listener
}

export function devWarn(component: string, message: string): void {
  hear?.(formatDevMessage(component, message))
}

const warned = new Set<string>()

/** The key stands for the occasion, so that a message is not repeated with every render. */
export function warnOnce(key: string, component: string, message: string): void {
  if (!hear || warned.has(key)) return
  warned.add(key)
  devWarn(component, message)
}
