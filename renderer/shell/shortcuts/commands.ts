import type { MessageKey } from '../i18n/translate.ts'
import type { KeyChord } from './chord.ts'

export const COMMAND_SCOPES = ['global', 'writing', 'settings', 'project'] as const
export type CommandScope = (typeof COMMAND_SCOPES)[number]

export const SCOPE_LABEL_KEYS: Record<CommandScope, MessageKey> = {
  global: 'shortcuts.scope.global',
  writing: 'shortcuts.scope.writing',
  settings: 'shortcuts.scope.settings',
  project: 'shortcuts.scope.project',
}

export interface CommandDefinition {
  id: string
  labelKey: MessageKey
  scope: CommandScope
  /** The key that the author may change or take away; the one in effect comes from `effectiveBinding`. */
  defaultBinding: KeyChord | null
  /** What has to be open, or chosen, for the command to have something to act on. */
  requires: 'none' | 'project' | 'chapter' | 'selection'
  /** Says that the editor or the system uses the same keys. */
  hostOverlapNoteKey?: MessageKey
}

/** id, name in the texts, scope, default key, requirement, note on an overlap */
const ROWS = [
  ['global.openAiAssistant', 'openAiAssistant', 'global', 'Mod+I', 'none', 'editorItalic'],
  ['writing.newChapter', 'newChapter', 'writing', 'Mod+N', 'project'],
  ['writing.newVolume', 'newVolume', 'writing', 'Mod+M', 'project', 'macosMinimize'],
  ['writing.saveDraft', 'saveDraft', 'writing', 'Mod+S', 'chapter'],
  ['writing.toggleImmersive', 'toggleImmersive', 'writing', 'Mod+\\', 'chapter'],
  ['writing.prevChapter', 'prevChapter', 'writing', 'Mod+Alt+Up', 'chapter'],
  ['writing.nextChapter', 'nextChapter', 'writing', 'Mod+Alt+Down', 'chapter'],
  ['writing.toggleFocusParagraph', 'toggleFocusParagraph', 'writing', 'Mod+Alt+F', 'chapter'],
  ['editor.insertSeparator', 'insertSeparator', 'writing', 'Mod+Shift+8', 'chapter'],
  ['editor.openRevisionDiff', 'openRevisionDiff', 'writing', 'Mod+Shift+H', 'chapter'],
  ['selection.sendToAi', 'sendToAi', 'writing', 'Mod+Shift+A', 'selection'],
  ['selection.insertAssetRef', 'insertAssetRef', 'writing', 'Mod+Shift+2', 'selection'],
  ['settings.focusSearch', 'focusSettingsSearch', 'settings', 'Mod+F', 'none'],
  ['project.exportNovel', 'exportNovel', 'project', null, 'project'],
  ['project.openReferenceLibrary', 'openReferenceLibrary', 'project', null, 'project'],
  ['project.searchLibrary', 'searchLibrary', 'project', null, 'project'],
  ['project.goToWorkHome', 'goToWorkHome', 'project', null, 'project'],
  ['project.goToWriting', 'goToWriting', 'project', null, 'project'],
  ['project.goToOutline', 'goToOutline', 'project', null, 'project'],
  ['project.goToProjectSettings', 'goToProjectSettings', 'project', null, 'project'],
] as const

/** Every command with a name of its own, in the order in which the palette and the settings list them. */
export const COMMANDS: readonly CommandDefinition[] = ROWS.map(
  ([id, name, scope, defaultBinding, requires, overlap]) => ({
    id,
    labelKey: `shortcuts.cmd.${name}`,
    scope,
    defaultBinding,
    requires,
    hostOverlapNoteKey: overlap && `shortcuts.conflict.${overlap}`,
  }),
)

export const COMMAND_DEFAULTS: Readonly<Record<string, KeyChord | null>> = Object.fromEntries(
  COMMANDS.map(({ id, defaultBinding }) => [id, defaultBinding]),
)

/** An override wins also where it is null: the author has taken the key away. */
export function effectiveBinding(
  commandId: string,
  overrides: Readonly<Record<string, KeyChord | null>>,
): KeyChord | null {
  return Object.hasOwn(overrides, commandId)
    ? (overrides[commandId] ?? null)
    : (COMMAND_DEFAULTS[commandId] ?? null)
}
