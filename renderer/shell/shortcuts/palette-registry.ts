import type { WorkspaceDestination } from '../../../shared/novel/index.ts'
import type { MessageKey } from '../i18n/translate.ts'
import type { KeyChord } from './chord.ts'
import { type CommandDefinition, COMMANDS, type CommandScope } from './commands.ts'

/** Where the author is, as far as commands depend on it. */
export interface PaletteContext {
  projectId: string | null
  /** Of the open novel. */
  destination: WorkspaceDestination | null
  hasChapter: boolean
  hasSelection: boolean
}

export interface CommandRegistration {
  run: () => void
  /** The program itself answers this key everywhere, so that the author cannot change it. */
  fixedKey?: KeyChord
  isAvailable?: (context: PaletteContext) => boolean
  unavailableReasonKey?: MessageKey
}

export interface PaletteCommand {
  id: string
  /** A command outside the catalogue is named by its id, which is then the key of a text. */
  labelKey: string
  scope: CommandScope
  /** The default key, not the one in effect. */
  keybinding?: KeyChord
  fixedKey?: KeyChord
  available: boolean
  disabledReasonKey?: MessageKey
  run?: () => void
}

/** The last registration of a command is the active one: a page inside another takes it over and gives it back. */
const registrations = new Map<string, CommandRegistration[]>()
const DEFINITIONS: ReadonlyMap<string, CommandDefinition> = new Map(COMMANDS.map((row) => [row.id, row]))

/** The result takes back exactly this registration. */
export function registerCommand(commandId: string, registration: CommandRegistration): () => void {
  const own = { ...registration }
  registrations.set(commandId, [...(registrations.get(commandId) ?? []), own])
  return () => {
    const others = registrations.get(commandId)?.filter((other) => other !== own) ?? []
    if (others.length > 0) registrations.set(commandId, others)
    else registrations.delete(commandId)
  }
}

/** Why a command of the catalogue has nothing to act on here: the first thing that is missing. */
export function unavailableReasonFor(commandId: string, context: PaletteContext): MessageKey {
  const definition = DEFINITIONS.get(commandId)
  if (!definition) return 'command.palette.reason.unavailable'
  const { requires, scope } = definition
  if (requires !== 'none' && context.projectId === null) return 'command.palette.reason.noProject'
  if (scope === 'writing' && context.destination !== 'writing') return 'command.palette.reason.openWriting'
  if (requires === 'chapter' && !context.hasChapter) return 'command.palette.reason.noChapter'
  if (requires === 'selection' && !context.hasSelection) return 'command.palette.reason.noSelection'
  if (scope === 'settings') return 'command.palette.reason.openSettings'
  return 'command.palette.reason.unavailable'
}

export function descriptorFor(
  commandId: string,
  context: PaletteContext,
  active: CommandRegistration | undefined,
): PaletteCommand {
  const definition = DEFINITIONS.get(commandId)
  const available = active !== undefined && (active.isAvailable?.(context) ?? true)
  return {
    id: commandId,
    labelKey: definition?.labelKey ?? commandId,
    scope: definition?.scope ?? 'global',
    keybinding: definition?.defaultBinding ?? undefined,
    fixedKey: active?.fixedKey,
    available,
    disabledReasonKey: available
      ? undefined
      : (active?.unavailableReasonKey ?? unavailableReasonFor(commandId, context)),
    run: available ? active.run : undefined,
  }
}

/** The catalogue in its order, then what pages have registered beside it. */
export function listPaletteCommands(context: PaletteContext): PaletteCommand[] {
  const known = COMMANDS.map(({ id }) => id)
  const others = [...registrations.keys()].filter((id) => !DEFINITIONS.has(id))
  return [...known, ...others].map((id) => descriptorFor(id, context, registrations.get(id)?.at(-1)))
}
