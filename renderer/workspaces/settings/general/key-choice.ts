/*
 * Decides whether a chord may be given to a command, and works out the overrides that follow.
 * judgeChord only reports, and withChord builds a new map without changing the old one, so a
 * caller judges first and then stores the result.
 */
import {
  COMMAND_DEFAULTS,
  COMMANDS,
  effectiveBinding,
  isApartFromTyping,
  type MessageKey,
} from '../../../shell/index.ts'

type Overrides = Readonly<Record<string, string | null>>
export type KeyVerdict =
  | { kind: 'free' }
  | { kind: 'refused'; reasonKey: MessageKey }
  /** Another command has these keys. */
  | { kind: 'taken'; commandId: string; labelKey: MessageKey }

/**
 * Anchored at both ends: Mod+Shift+Z matches, but Mod+Shift+C does not, as Shift is allowed only
 * before the second set.
 */
const EDITS_TEXT = /^Mod\+(?:[ACXY]|(?:Shift\+)?(?:[VZ]|Backspace|Delete|Enter|Up|Down|Left|Right|Home|End))$/
/**
 * A command whose default is one of these may still have it back.
 */
const SEARCHES = /^(?:Mod\+[FG]|F3)$/
const ZOOMS = /^Mod\+(?:Shift\+)?(?:=|-|0|Plus)$/

/** Whether a command may have these keys. */
export function judgeChord(chord: string, commandId: string, overrides: Overrides): KeyVerdict {
  const refuse = (reasonKey: MessageKey): KeyVerdict => ({ kind: 'refused', reasonKey })
  if (!isApartFromTyping(chord)) return refuse('shortcuts.refused.modifier')
  if (chord === 'Mod+K') return refuse('shortcuts.refused.palette')
  // On the page of the settings they search the settings.
  if (SEARCHES.test(chord) && COMMAND_DEFAULTS[commandId] !== chord) return refuse('shortcuts.refused.search')
  if (ZOOMS.test(chord)) return refuse('shortcuts.refused.zoom')
  if (EDITS_TEXT.test(chord)) return refuse('shortcuts.refused.editing')
  // Skipping the command itself lets it keep its present keys.
  const other = COMMANDS.find(({ id }) => id !== commandId && effectiveBinding(id, overrides) === chord)
  return other ? { kind: 'taken', commandId: other.id, labelKey: other.labelKey } : { kind: 'free' }
}

/** The overrides once the command has these keys, which no other one keeps. */
export function withChord(overrides: Overrides, commandId: string, chord: string | null) {
  const others = COMMANDS.filter(
    ({ id }) => id !== commandId && chord !== null && effectiveBinding(id, overrides) === chord,
  )
  const next: Record<string, string | null> = { ...overrides, [commandId]: chord }
  for (const { id } of others) next[id] = null
  // Entries equal to the default are dropped, while ids that COMMANDS doesn't list are kept as
  // they are.
  return Object.fromEntries(
    Object.entries(next).filter(([id, keys]) => keys !== effectiveBinding(id, {}) || !isKnown(id)),
  )
}

const isKnown = (commandId: string) => COMMANDS.some(({ id }) => id === commandId)
