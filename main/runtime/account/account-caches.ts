const forgetters = new Set<() => void>()

/** What a subject keeps in memory about the account it forgets through `forget` when the account leaves. */
export function registerAccountCache(forget: () => void): () => void {
  forgetters.add(forget)
  return () => forgetters.delete(forget)
}

export function resetAccountCaches(): void {
  for (const forget of forgetters) forget()
}
