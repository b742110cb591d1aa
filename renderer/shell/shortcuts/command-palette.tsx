/*
 * Shows a dialog in which commands are filtered by typing and run by Enter or a click. The outer
 * component turns the route and the stores into a context, from which the registry lists the
 * commands. The inner one keeps the query and the chosen row, and hands both to the search field
 * through a context of its own. Keyboard, pointer and click share one highlight and one way to run
 * a command, which closes the palette first.
 */
import { useLocation } from '@tanstack/react-router'
import { type KeyboardEvent, useEffect, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  CommandPaletteContext,
  CommandPaletteInput,
  Dialog,
  isImeKeyEvent,
  Item,
  Kbd,
} from '../../kit/index.ts'
import { translate } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { useAppStore } from '../stores/app-store.ts'
import { effectiveBinding } from './commands.ts'
import { listPaletteCommands, type PaletteCommand, type PaletteContext } from './palette-registry.ts'
import { closeCommandPalette, useCommandPaletteStore } from './palette-store.ts'
import { useNavigationCommands } from './use-navigation-commands.ts'

/** Every command with its key, to be found by name. Stands once, beside the routes. */
export function CommandPalette() {
  const { isOpen, hasSelection } = useCommandPaletteStore()
  const projectId = useLocation({
    // "/projects/42/outline" gives "42"; a path without a project segment gives null.
    select: ({ pathname }) => /^\/projects\/([^/]+)/.exec(pathname)?.[1] ?? null,
  })
  const { activeWorkspaceDestination, selectedChapterId } = useAppStore()
  // Hooks must run on every render, so this call has to stay above the early return, and it also
  // runs while the palette is closed.
  useNavigationCommands()
  // Closing unmounts the list, so the query and the chosen row start afresh at the next opening.
  if (!isOpen) return null
  // Outside a project the destination and the chapter are masked, even if the store still holds
  // values for them.
  return (
    <CommandList
      context={{
        projectId,
        destination: projectId === null ? null : activeWorkspaceDestination,
        hasChapter: projectId !== null && selectedChapterId !== null,
        hasSelection,
      }}
    />
  )
}

/** The search field keeps the focus; the list only shows which command Enter would run. */
function CommandList({ context }: { context: PaletteContext }) {
  const { t, lang } = useTranslation()
  const overrides = useAppPreferencesStore(({ preferences }) => preferences.keymapOverrides)
  const [query, setQuery] = useState('')
  // Undefined until an arrow key or the pointer picks a row; until then the highlight falls on the
  // first available command.
  const [chosen, setChosen] = useState<number>()
  const listId = useId()

  // Each word must occur somewhere in the translated label, in any order. An empty query gives no
  // words, so every command stays listed.
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  const commands = listPaletteCommands(context)
    .map((command) => ({ ...command, label: translate(command.labelKey, undefined, lang) }))
    .filter(({ label }) => words.every((word) => label.toLowerCase().includes(word)))
  // Zero also for an empty list, so the highlight never becomes negative.
  const last = Math.max(0, commands.length - 1)
  const firstAvailable = Math.max(
    0,
    commands.findIndex(({ available }) => available),
  )
  // The list can shrink under a choice: with row 7 chosen and three commands left, `last` is 2 and
  // row 2 is highlighted.
  const highlighted = Math.min(chosen ?? firstAvailable, last)
  const optionId = (index: number) => `${listId}-item-${index}`

  useEffect(() => {
    document.getElementById(`${listId}-item-${highlighted}`)?.scrollIntoView({ block: 'nearest' })
  }, [listId, highlighted])

  const handleKeyDown = (event: KeyboardEvent) => {
    // Enter and the arrows may belong to an input method that is still composing text.
    if (isImeKeyEvent(event)) return
    const actions: Record<string, () => void> = {
      ArrowDown: () => setChosen(Math.min(highlighted + 1, last)),
      ArrowUp: () => setChosen(Math.max(highlighted - 1, 0)),
      // In an empty list this passes undefined, which `runCommand` ignores.
      Enter: () => runCommand(commands[highlighted]),
      Escape: closeCommandPalette,
    }
    const act = Object.hasOwn(actions, event.key) ? actions[event.key] : undefined
    // Other keys keep their default action, or nothing could be typed into the field.
    if (!act) return
    event.preventDefault()
    act()
  }

  const palette = {
    search: query,
    // A row number means nothing in a new result list, so typing sends the highlight back to the
    // first available command.
    setSearch: (text: string) => {
      setQuery(text)
      setChosen(undefined)
    },
    isOpen: true,
    listId,
    highlightedIndex: commands.length > 0 ? highlighted : -1,
    getItemId: optionId,
    onKeyDown: handleKeyDown,
    isBusy: false,
  }

  return (
    <Dialog
      isOpen
      purpose="info"
      aria-label={t('command.palette.title')}
      width="var(--dialog-width-md)"
      position={{ top: '16dvh' }}
      padding={0}
      onOpenChange={closeCommandPalette}
    >
      <CommandPaletteContext value={palette}>
        <CommandPaletteInput placeholder={t('command.palette.placeholder')} />
      </CommandPaletteContext>
      <ul
        id={listId}
        role="listbox"
        aria-label={t('command.palette.title')}
        className="max-h-[50dvh] overflow-y-auto p-2"
      >
        {commands.map((command, index) => (
          <Item
            key={command.id}
            as="li"
            role="option"
            id={optionId(index)}
            label={command.label}
            endContent={
              command.disabledReasonKey ? (
                t(command.disabledReasonKey)
              ) : (
                <CommandKey chord={command.fixedKey ?? effectiveBinding(command.id, overrides)} />
              )
            }
            isDisabled={!command.available}
            isSelected={index === highlighted}
            className={index === highlighted ? '[&_kbd]:text-(--color-text-primary)' : undefined}
            onPointerMove={() => setChosen(index)}
            // The focus stays in the field.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => runCommand(command)}
          />
        ))}
      </ul>
      {commands.length === 0 && (
        <p role="status" className="px-4 pb-4 text-(--color-text-secondary)">
          {t('command.palette.empty')}
        </p>
      )}
    </Dialog>
  )
}

function CommandKey({ chord }: { chord: string | null }) {
  return chord !== null && <Kbd keys={chord} />
}

/** The palette has to be gone first: it keeps the page behind it from taking the focus. */
function runCommand(command: PaletteCommand | undefined): void {
  // With nothing to run, the palette stays open.
  if (!command?.run) return
  // React would otherwise put off the rendering until after this handler, and `run` would start
  // with the dialog still mounted.
  flushSync(closeCommandPalette)
  command.run()
}
