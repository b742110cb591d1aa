/** Messages for the developers of the kit and its pages. Only errors are written; warnings are silent. */

export function formatDevMessage(component: string, message: string): string {
  return `${component}: ${message}`
}

export function devError(component: string, message: string, ...extra: unknown[]): void {
  console.error(formatDevMessage(component, message), ...extra)
}

export function devWarn(_component: string, _message: string, ..._extra: unknown[]): void {}

/** The key stands for the occasion, so that a message is not repeated with every render. */
export function warnOnce(_key: string, _component: string, _message: string, ..._extra: unknown[]): void {}
