const forgetters: (() => void)[] = []

/** What a subject keeps in memory about the account it forgets through `forget` when the account leaves. */
export function registerAccountCache(forget: () => void): void {
  forgetters.push(forget)
}

export function resetAccountCaches(): void {
  for (const forget of forgetters) forget()
}
