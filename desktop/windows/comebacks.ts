const AT_MOST = 3
const WITHIN_MS = 60_000

/**
 * Limits how often something that died is brought back, so that one that cannot live does not die for ever.
 */
export class Comebacks {
  #recent: number[] = []

  /** Counts one more; false when it has died too often of late. */
  mayTry(now = performance.now()): boolean {
    this.#recent = [...this.#recent.filter((time) => now - time < WITHIN_MS), now]
    return this.#recent.length <= AT_MOST
  }
}
