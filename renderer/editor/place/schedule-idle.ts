const AT_LATEST_MS = 400

/** Runs the task when the page has nothing else to do, or soon; the result calls it off. */
export function scheduleIdle(task: () => void): () => void {
  const handle = requestIdleCallback(task, { timeout: AT_LATEST_MS })
  return () => cancelIdleCallback(handle)
}
