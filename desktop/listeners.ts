import type { Stop } from './host.ts'

/** Those who want to hear of one kind of event. */
export class Listeners<Heard extends unknown[]> {
  // Replaced, never changed in place: one that stops while it is being called does not shift the others.
  #all: readonly ((...heard: Heard) => void)[] = []

  add(listener: (...heard: Heard) => void): Stop {
    const own = (...heard: Heard) => listener(...heard)
    this.#all = [...this.#all, own]
    return () => {
      this.#all = this.#all.filter((other) => other !== own)
    }
  }

  call(...heard: Heard) {
    for (const listener of this.#all) listener(...heard)
  }

  get isEmpty(): boolean {
    return this.#all.length === 0
  }
}
