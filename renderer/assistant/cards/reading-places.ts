import type { ProseDiffPlace } from '../../shell/index.ts'

/** Where the author is in a card. */
interface ReadingPlace extends ProseDiffPlace {
  isOpen?: boolean
}

const places = new Map<string, ReadingPlace>()

/** For whoever shows the card next: a decision makes another one of it, and what the author reads must stay. */
export const readingPlaceOf = (itemId: string): ReadingPlace => places.get(itemId) ?? {}

export function keepReadingPlace(itemId: string, change: ReadingPlace): void {
  places.set(itemId, { ...places.get(itemId), ...change })
}
