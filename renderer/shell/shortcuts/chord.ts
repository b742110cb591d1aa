import { isApplePlatform } from '../../kit/index.ts'

/**
 * Keys pressed together, as text: modifiers in a fixed order, then one key, joined by "+". "Mod" is Command
 * on macOS and Control elsewhere, so that one text means the same habit on every system.
 */
export type KeyChord = string

export const isMac = isApplePlatform()

const MODIFIERS = ['Mod', 'Ctrl', 'Meta', 'Alt', 'Shift'] as const
type Modifier = (typeof MODIFIERS)[number]

/** [macOS, other systems] */
const MODIFIER_NAMES: Record<Modifier, readonly [string, string]> = {
  Mod: ['⌘', 'Ctrl'],
  Ctrl: ['⌃', 'Ctrl'],
  Meta: ['⌘', 'Win'],
  Alt: ['⌥', 'Alt'],
  Shift: ['⇧', 'Shift'],
}

const KEY_SYMBOLS: Record<string, string> = {
  Up: '↑',
  Down: '↓',
  Left: '←',
  Right: '→',
  Enter: '↵',
  Backspace: '⌫',
  Plus: '+',
}

/** Keys whose place on the keyboard is meant, whatever Shift or the layout make of them. */
const KEYS_BY_CODE: Record<string, string> = {
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  Backquote: '`',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  // "+" joins the keys of a chord and cannot be one of them.
  NumpadAdd: 'Plus',
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

const isModifier = (token: string): token is Modifier => (MODIFIERS as readonly string[]).includes(token)

export function keyFromEvent({ key, code }: Pick<KeyPress, 'key' | 'code'>): string | null {
  const byCode = /^(?:Key([A-Z])|(?:Digit|Numpad)(\d)|(F(?:[1-9]|1[0-2])))$/.exec(code ?? '')
  if (byCode) return byCode[1] ?? byCode[2] ?? byCode[3] ?? null
  if (code && Object.hasOwn(KEYS_BY_CODE, code)) return KEYS_BY_CODE[code]!
  if (!key || key === 'Dead' || key === 'Unidentified' || key === 'Control' || isModifier(key)) return null
  if (key === ' ') return 'Space'
  return key.length === 1 ? key.toUpperCase() : key
}

/** None for a modifier alone, and for Escape: that key always belongs to whatever is open. */
export function eventToChord(event: KeyPress, isOnMac = isMac): KeyChord | null {
  const key = keyFromEvent(event)
  if (key === null || key === 'Escape') return null
  const held: Record<Modifier, boolean> = {
    Mod: isOnMac ? event.metaKey : event.ctrlKey,
    Ctrl: isOnMac && event.ctrlKey,
    Meta: !isOnMac && event.metaKey,
    Alt: event.altKey,
    Shift: event.shiftKey,
  }
  return [...MODIFIERS.filter((modifier) => held[modifier]), key].join('+')
}

/** Whether nobody types with these keys, so that a command may have them while a text is written. */
export function isApartFromTyping(chord: KeyChord): boolean {
  const keys = chord.split('+')
  return keys.includes('Mod') || /^F\d+$/.test(keys.at(-1)!)
}

export function normalizeChord(text: string): KeyChord | null {
  const parts = text
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean)
  const key = parts.findLast((part) => !isModifier(part))
  if (key === undefined) return null
  const modifiers = MODIFIERS.filter((modifier) => parts.includes(modifier))
  return [...modifiers, key.length === 1 ? key.toUpperCase() : key].join('+')
}

export const displayModifier = (token: Modifier, isOnMac = isMac) => MODIFIER_NAMES[token][isOnMac ? 0 : 1]

/** The chord as people write it on their system; the empty text for what is no chord. */
export function formatChord(text: string, isOnMac = isMac): string {
  const keys = normalizeChord(text)?.split('+') ?? []
  return keys
    .map((key) => (isModifier(key) ? displayModifier(key, isOnMac) : (KEY_SYMBOLS[key] ?? key)))
    .join(isOnMac ? '' : '+')
}
