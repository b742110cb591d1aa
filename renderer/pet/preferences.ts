/**
 * Turns whatever was stored into complete preferences, field by field, so that one bad value falls
 * back to its default without spoiling its neighbours. The input is first read as a record, which
 * makes null or a bare string count as an empty one. Nested names and the position go through
 * helpers of the same kind. The lists here also give the types, so an id or a size added to them
 * is accepted by the checks as well.
 */
export const PET_IDS = ['collie', 'cat', 'rabbit', 'orange-cat'] as const
export type PetId = (typeof PET_IDS)[number]

/** In CSS pixels. */
export const PET_SIZES = { small: 64, medium: 96, large: 128 }
export type PetSize = keyof typeof PET_SIZES

export const LONGEST_PET_NAME = 40

export interface PetPreferences {
  character: PetId
  size: PetSize
  enabled: boolean
  motion: boolean
  bubbles: boolean
  writingProgress: boolean
  /** Says nothing by itself while the author has hidden all but the prose. */
  hideInFocus: boolean
  names: Partial<Record<PetId, string>>
  /** As parts of the window's free room; null where the pet stands by itself. */
  position: { x: number; y: number } | null
}

const DEFAULTS: PetPreferences = {
  character: 'orange-cat',
  size: 'medium',
  enabled: false,
  motion: true,
  bubbles: true,
  writingProgress: true,
  hideInFocus: true,
  names: {},
  position: null,
}

/** Whatever was stored, as preferences that hold. */
export function normalizePetPreferences(value: unknown): PetPreferences {
  const stored = recordOf(value)
  const flag = (name: 'enabled' | 'motion' | 'bubbles' | 'writingProgress' | 'hideInFocus') => {
    const given = stored[name]
    return typeof given === 'boolean' ? given : DEFAULTS[name]
  }
  return {
    character: PET_IDS.find((id) => id === stored.character) ?? DEFAULTS.character,
    size: isPetSize(stored.size) ? stored.size : DEFAULTS.size,
    enabled: flag('enabled'),
    motion: flag('motion'),
    bubbles: flag('bubbles'),
    writingProgress: flag('writingProgress'),
    hideInFocus: flag('hideInFocus'),
    names: namesOf(recordOf(stored.names)),
    position: positionOf(recordOf(stored.position)),
  }
}

/**
 * Only own keys count, or an inherited name such as 'toString' would pass for a size.
 */
export const isPetSize = (value: unknown): value is PetSize =>
  typeof value === 'string' && Object.hasOwn(PET_SIZES, value)

/**
 * Goes by the known ids, so keys of other animals are dropped and an animal without a stored name
 * stays absent.
 */
function namesOf(stored: Record<string, unknown>): PetPreferences['names'] {
  const names: PetPreferences['names'] = {}
  for (const id of PET_IDS) {
    const name = stored[id]
    // Half of a sign is none.
    if (typeof name === 'string') names[id] = name.slice(0, LONGEST_PET_NAME).replace(/[\uD800-\uDBFF]$/, '')
  }
  return names
}

function positionOf({ x, y }: Record<string, unknown>): PetPreferences['position'] {
  if (typeof x !== 'number' || typeof y !== 'number' || !Number.isFinite(x) || !Number.isFinite(y))
    return null
  // A number out of range is pulled to the edge, 1.4 to 1, while a missing or endless one above
  // costs the whole position.
  return { x: Math.min(Math.max(x, 0), 1), y: Math.min(Math.max(y, 0), 1) }
}

const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
