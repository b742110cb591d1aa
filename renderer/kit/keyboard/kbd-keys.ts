interface KeyFace {
  /** What the key cap shows. */
  symbol: string
  /** What assistive technology says: the name on the key, or the id of a message where languages differ. */
  label: string
}

interface KeyDefinition extends KeyFace {
  apple?: KeyFace
}

/** Other names under which people write a key. */
export const KBD_KEY_ALIASES: Readonly<Record<string, string>> = {
  control: 'ctrl',
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  win: 'meta',
  option: 'alt',
  opt: 'alt',
  return: 'enter',
  esc: 'escape',
  del: 'delete',
  arrowup: 'up',
  arrowdown: 'down',
  arrowleft: 'left',
  arrowright: 'right',
  pgup: 'pageup',
  pgdn: 'pagedown',
}

const KEYS: Readonly<Record<string, KeyDefinition>> = {
  // The main modifier of the platform, for chords that are the same everywhere but for this key.
  mod: { symbol: 'Ctrl', label: 'Control', apple: { symbol: '⌘', label: 'Command' } },
  ctrl: { symbol: 'Ctrl', label: 'Control', apple: { symbol: '⌃', label: 'Control' } },
  alt: { symbol: 'Alt', label: 'Alt', apple: { symbol: '⌥', label: 'Option' } },
  shift: { symbol: 'Shift', label: 'Shift', apple: { symbol: '⇧', label: 'Shift' } },
  meta: { symbol: 'Win', label: 'Windows', apple: { symbol: '⌘', label: 'Command' } },
  enter: { symbol: '↵', label: '@velmor.key.enter', apple: { symbol: '↵', label: '@velmor.key.return' } },
  escape: { symbol: 'Esc', label: 'Escape' },
  backspace: {
    symbol: '⌫',
    label: '@velmor.key.backspace',
    apple: { symbol: '⌫', label: '@velmor.key.delete' },
  },
  delete: {
    symbol: 'Del',
    label: '@velmor.key.delete',
    apple: { symbol: '⌦', label: '@velmor.key.forwardDelete' },
  },
  tab: { symbol: 'Tab', label: 'Tab', apple: { symbol: '⇥', label: 'Tab' } },
  space: { symbol: 'Space', label: '@velmor.key.space' },
  plus: { symbol: '+', label: '@velmor.key.plus' },
  up: { symbol: '↑', label: '@velmor.key.up' },
  down: { symbol: '↓', label: '@velmor.key.down' },
  left: { symbol: '←', label: '@velmor.key.left' },
  right: { symbol: '→', label: '@velmor.key.right' },
  home: { symbol: 'Home', label: 'Home' },
  end: { symbol: 'End', label: 'End' },
  pageup: { symbol: 'PgUp', label: '@velmor.key.pageUp' },
  pagedown: { symbol: 'PgDn', label: '@velmor.key.pageDown' },
}

/** The keys of a chord such as "Ctrl + Shift + K", as the platform writes and says them. */
export function readChord(keys: string, isApple: boolean): KeyFace[] {
  return keys.split('+').map((written) => {
    const name = written.trim().toLowerCase()
    const key = KEYS[KBD_KEY_ALIASES[name] ?? name]
    if (!key) return { symbol: name.toUpperCase(), label: name.toUpperCase() }
    return (isApple ? key.apple : undefined) ?? key
  })
}
