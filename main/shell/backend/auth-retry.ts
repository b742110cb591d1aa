/** Runs a call again, once, when it failed for want of a good token and a new one could be had. */
export function makeWithAuthRetry({
  isUnauthenticated,
  refresh,
}: {
  isUnauthenticated: (error: unknown) => boolean
  refresh: () => Promise<boolean>
}) {
  return async <T>(call: () => Promise<T>): Promise<T> => {
    try {
      return await call()
    } catch (error) {
      if (!isUnauthenticated(error) || !(await refresh())) throw error
      return call()
    }
  }
}
