interface KeyFace {
  /** What the key cap shows. */
  symbol: string
  /** What assistive technology says. */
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
  enter: { symbol: '↵', label: 'Enter', apple: { symbol: '↵', label: 'Return' } },
  escape: { symbol: 'Esc', label: 'Escape' },
  backspace: { symbol: '⌫', label: 'Backspace', apple: { symbol: '⌫', label: 'Delete' } },
  delete: { symbol: 'Del', label: 'Delete', apple: { symbol: '⌦', label: 'Forward delete' } },
  tab: { symbol: 'Tab', label: 'Tab', apple: { symbol: '⇥', label: 'Tab' } },
  space: { symbol: 'Space', label: 'Space' },
  plus: { symbol: '+', label: 'Plus' },
  up: { symbol: '↑', label: 'Up arrow' },
  down: { symbol: '↓', label: 'Down arrow' },
  left: { symbol: '←', label: 'Left arrow' },
  right: { symbol: '→', label: 'Right arrow' },
  home: { symbol: 'Home', label: 'Home' },
  end: { symbol: 'End', label: 'End' },
  pageup: { symbol: 'PgUp', label: 'Page up' },
  pagedown: { symbol: 'PgDn', label: 'Page down' },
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
