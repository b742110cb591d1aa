const ZOOM_LEVELS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

const CHORDS: Record<string, 'in' | 'out' | 'reset'> = {
  'Mod++': 'in',
  'Mod+=': 'in',
  'Mod+-': 'out',
  'Mod+_': 'out',
  'Mod+0': 'reset',
}

export const ZOOM_SHORTCUTS = Object.keys(CHORDS)

/** The factor after a zoom key; any other key changes nothing. */
export function nextZoom(factor: number, chord: string): number {
  switch (CHORDS[chord]) {
    case 'in':
      return ZOOM_LEVELS.find((level) => level > factor + 0.001) ?? factor
    case 'out':
      return ZOOM_LEVELS.findLast((level) => level < factor - 0.001) ?? factor
    case 'reset':
      return 1
    default:
      return factor
  }
}
