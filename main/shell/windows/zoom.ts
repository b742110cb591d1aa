import {
  type Connection,
  deviceConnectionOf,
  readSetting,
  SETTING_KEYS,
  writeSetting,
} from '../../runtime/index.ts'

const ZOOM_LEVELS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

const zoomIn = (factor: number) => ZOOM_LEVELS.find((level) => level > factor + 0.001) ?? factor
const zoomOut = (factor: number) => ZOOM_LEVELS.findLast((level) => level < factor - 0.001) ?? factor

/** Named by what the key writes and by where it lies, since layouts disagree; Shift makes no difference. */
const COMMANDS: [string, (factor: number) => number][] = [
  ['+ = Equal NumpadAdd', zoomIn],
  ['- _ Minus NumpadSubtract', zoomOut],
  ['0 Digit0 Numpad0', () => 1],
]
const CHORDS = new Map(
  COMMANDS.flatMap(([keys, zoom]) =>
    keys
      .split(' ')
      .flatMap((key) => [`Mod+${key}`, `Mod+Shift+${key}`].map((chord) => [chord, zoom] as const)),
  ),
)

export const ZOOM_SHORTCUTS = [...CHORDS.keys()]

/** The factor after a zoom key; any other key changes nothing. */
export function nextZoom(factor: number, chord: string): number {
  return CHORDS.get(chord)?.(factor) ?? factor
}

/** What the author has chosen last on this device. */
export function readZoom(db: Connection): number {
  const factor = readSetting(deviceConnectionOf(db), SETTING_KEYS.zoom)
  return ZOOM_LEVELS.find((level) => level === factor) ?? 1
}

export const keepZoom = (db: Connection, factor: number): void =>
  writeSetting(deviceConnectionOf(db), SETTING_KEYS.zoom, factor)
