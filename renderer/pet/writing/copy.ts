/*
 * Chooses at random which message key the pet uses for a moment, leaving out the one chosen last
 * for that same moment. Each picker keeps its own memory, so two pickers can repeat each other.
 */
import type { MessageKey } from '../../shell/index.ts'

/** What the pet has something to say about. */
export type PetMoment =
  | 'welcome'
  | 'chapterCompleted'
  | 'dayCompleted'
  | 'bothCompleted'
  | 'momentum'
  | 'breakDue'
  | 'breakStarted'
  | 'resumed'
  | 'progress'
  | 'revising'
  | 'petting'

const poolOf = (moment: PetMoment): MessageKey[] => [
  `pets.writing.${moment}`,
  `pets.writing.${moment}2`,
  `pets.writing.${moment}3`,
]

function greetingOf(hour: number): MessageKey[] {
  if (hour >= 6 && hour < 12) return ['pets.writing.welcomeMorning']
  return hour >= 22 || hour < 6 ? ['pets.writing.welcomeNight'] : []
}

/** Never says the same twice in a row. */
export function createPetWritingCopyPicker(random: () => number = Math.random) {
  const last = new Map<PetMoment, MessageKey>()
  return (moment: PetMoment, hour = new Date().getHours()): MessageKey => {
    const pool = moment === 'welcome' ? [...poolOf(moment), ...greetingOf(hour)] : poolOf(moment)
    const fresh = pool.filter((key) => key !== last.get(moment))
    // The cap matters when the given random returns exactly 1: with two fresh keys the index would
    // be 2, past the end.
    const key = fresh[Math.min(Math.floor(random() * fresh.length), fresh.length - 1)] ?? pool[0]!
    last.set(moment, key)
    return key
  }
}
