/** What has become of one character that someone typed. */
type Fate = 'typed' | 'saved' | 'deleting' | 'deleted'

const FIRST = 0x4e00

/**
 * Every key types a character of its own, so a chapter can be compared with what was promised: saved once means
 * there once. "Saved" holds from the moment that the update was staged, since that alone survives a crash.
 */
export class Ledger {
  readonly #fates = new Map<string, Fate>()

  newCharacter(): string {
    const character = String.fromCodePoint(FIRST + this.#fates.size)
    this.#fates.set(character, 'typed')
    return character
  }

  note(character: string, fate: Fate): void {
    this.#fates.set(character, fate)
  }

  isSaved(character: string): boolean {
    return this.#fates.get(character) === 'saved'
  }

  get savedCount(): number {
    return [...this.#fates.values()].filter((fate) => fate === 'saved').length
  }

  /** What a text says too little or too much; nothing when every promise was kept. */
  faultsOf(text: string): string[] {
    const counts = new Map<string, number>()
    for (const character of text) counts.set(character, (counts.get(character) ?? 0) + 1)
    return [...this.#fates].flatMap(([character, fate]) => {
      const count = counts.get(character) ?? 0
      const isKept = fate === 'saved' ? count === 1 : fate === 'deleted' ? count === 0 : count <= 1
      return isKept ? [] : [`${character} was ${fate} and is there ${count} times`]
    })
  }
}
