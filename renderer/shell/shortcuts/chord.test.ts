/*
 * Checks how key presses become chord text, how chord text is brought into one form, and how it is
 * shown to people. The platform is passed in as a flag, so both spellings are checked whatever
 * system runs the tests.
 */
import { expect, test } from 'vitest'
import { eventToChord, formatChord, normalizeChord } from './chord.ts'

const NOTHING_HELD = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }

// The last two columns are the chord elsewhere and on macOS. Control held with S gives "Mod+S"
// elsewhere but "Ctrl+S" on macOS, where Command is the "Mod" key.
test.each([
  ['a letter by its place', { code: 'KeyS', key: 'ы', ctrlKey: true }, 'Mod+S', 'Ctrl+S'],
  [
    'Shift does not change the key',
    { code: 'Digit8', key: '*', ctrlKey: true, shiftKey: true },
    'Mod+Shift+8',
    'Ctrl+Shift+8',
  ],
  ['the numeric pad counts as digits', { code: 'Numpad8', key: '8', metaKey: true }, 'Meta+8', 'Mod+8'],
  [
    'every modifier',
    { code: 'ArrowUp', key: 'ArrowUp', ctrlKey: true, metaKey: true, altKey: true, shiftKey: true },
    'Mod+Meta+Alt+Shift+Up',
    'Mod+Ctrl+Alt+Shift+Up',
  ],
  ['the backslash', { code: 'Backslash', key: '|', ctrlKey: true }, 'Mod+\\', 'Ctrl+\\'],
  ['F13 keeps its own name', { code: 'F13', key: 'F13' }, 'F13', 'F13'],
  ['the space bar', { code: 'Space', key: ' ', altKey: true }, 'Alt+Space', 'Alt+Space'],
  ['a modifier alone', { code: 'ShiftLeft', key: 'Shift', shiftKey: true }, null, null],
  ['Escape', { code: 'Escape', key: 'Escape', ctrlKey: true }, null, null],
  ['a dead key without a code', { code: '', key: 'Dead' }, null, null],
])('%s', (_name, event, elsewhere, onMac) => {
  expect(eventToChord({ ...NOTHING_HELD, ...event }, false)).toBe(elsewhere)
  expect(eventToChord({ ...NOTHING_HELD, ...event }, true)).toBe(onMac)
})

// Modifier names are case-sensitive: "mod" counts as an ordinary key, and since the last such key
// wins, "mod+s" ends as "S" alone.
test.each([
  ['Shift+Mod+k', 'Mod+Shift+K'],
  [' Mod + Mod + S ', 'Mod+S'],
  ['Mod+A+B', 'Mod+B'],
  ['mod+s', 'S'],
  ['Mod+Shift', null],
  ['Mod++', null],
  ['', null],
])('%j is written %j', (text, chord) => expect(normalizeChord(text)).toBe(chord))

test('each system writes chords its own way', () => {
  expect(formatChord('Shift+Mod+8', true)).toBe('⌘⇧8')
  expect(formatChord('Shift+Mod+8', false)).toBe('Ctrl+Shift+8')
  expect(formatChord('Mod+Alt+Up', false)).toBe('Ctrl+Alt+↑')
  // A modifier without a key normalizes to null, which is shown as empty text.
  expect(formatChord('Shift', false)).toBe('')
})
