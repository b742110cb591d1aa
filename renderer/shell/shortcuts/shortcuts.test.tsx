/*
 * Sends real `keydown` events to an input or the page and checks what the global listener, the
 * handler hook and the key overrides make of them together. The later tests leave keys aside and
 * ask the palette registry which commands it lists, in what order, and why one is unavailable. The
 * stores and the registry are shared by the tests, so overrides are reset after each one and
 * registrations are given back within the test.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import {
  listPaletteCommands,
  type PaletteContext,
  registerCommand,
  unavailableReasonFor,
} from './palette-registry.ts'
import { useGlobalShortcuts } from './shortcuts-store.ts'
import { useCommandHandler } from './use-command-handler.ts'

/**
 * Takes the local path of the preferences, which starts no write to the main process.
 */
const overrideKeys = (keymapOverrides: Record<string, string | null>) =>
  useAppPreferencesStore.getState().applyLocalPreferences({ keymapOverrides })

const field = document.createElement('input')
beforeEach(() => document.body.append(field))
afterEach(() => {
  field.remove()
  overrideKeys({})
})

/**
 * The result tells whether the key was taken. The event has to bubble to reach the listener on
 * `window`, and has to be cancelable, or `defaultPrevented` would stay false whatever the listener
 * did.
 */
function press(target: Element, init: KeyboardEventInit): boolean {
  const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init })
  target.dispatchEvent(event)
  return event.defaultPrevented
}
const SAVE = { code: 'KeyS', key: 's', ctrlKey: true }

test('a key runs the command that is bound to it, also in a text field', () => {
  const save = vi.fn()
  renderHook(() => useGlobalShortcuts())
  const page = renderHook(() => useCommandHandler('writing.saveDraft', save))
  expect(press(field, SAVE)).toBe(true)
  expect(save).toHaveBeenCalledTimes(1)

  // The field hears the event before it bubbles up to `window`, so `dispatch` finds it already
  // claimed.
  const claim = (event: Event) => event.preventDefault()
  field.addEventListener('keydown', claim)
  press(field, SAVE)
  field.removeEventListener('keydown', claim)
  // Either sign of composing is enough to leave the key alone. The count therefore stays at one
  // after three more presses.
  press(field, { ...SAVE, isComposing: true })
  press(field, { ...SAVE, keyCode: 229 })
  expect(save).toHaveBeenCalledTimes(1)

  page.unmount()
  expect(press(field, SAVE)).toBe(false)
})

test('behind an open dialog no key does anything', () => {
  const save = vi.fn()
  renderHook(() => useGlobalShortcuts())
  renderHook(() => useCommandHandler('writing.saveDraft', save))
  const dialog = document.createElement('dialog')
  document.body.append(dialog)
  dialog.showModal()
  press(dialog, SAVE)
  expect(save).not.toHaveBeenCalled()
  // The handler stayed registered all along: once the dialog has left the page, the same key runs
  // it.
  dialog.remove()
  press(field, SAVE)
  expect(save).toHaveBeenCalledOnce()
})

test('the author may move a command to another key, or take its key away', () => {
  const save = vi.fn()
  renderHook(() => useGlobalShortcuts())
  renderHook(() => useCommandHandler('writing.saveDraft', save))
  overrideKeys({ 'writing.saveDraft': 'Alt+F' })
  expect(press(document.body, SAVE)).toBe(false)
  const altF = { code: 'KeyF', key: 'f', altKey: true }
  // The same chord is refused in the field and accepted on the page, because with Alt a letter key
  // may still write a character.
  expect(press(field, altF)).toBe(false)
  expect(press(document.body, altF)).toBe(true)
  overrideKeys({ 'writing.saveDraft': 'F7' })
  expect(press(field, { code: 'F7', key: 'F7' })).toBe(true)
  // An override of null means no key at all; the default does not come back. The two runs counted
  // below are Alt+F on the page and F7 in the field.
  overrideKeys({ 'writing.saveDraft': null })
  expect(press(document.body, SAVE)).toBe(false)
  expect(save).toHaveBeenCalledTimes(2)
})

/**
 * Each context adds to the one before it, so that each row below stops at the first thing that is
 * still missing.
 */
const NOWHERE: PaletteContext = { projectId: null, destination: null, hasChapter: false, hasSelection: false }
const IN_OUTLINE: PaletteContext = { ...NOWHERE, projectId: 'tides', destination: 'outline' }
const IN_WRITING: PaletteContext = { ...IN_OUTLINE, destination: 'writing' }

// The last two rows reach the same reason in different ways: the first command lacks nothing that
// the catalogue asks for, the second is not in the catalogue.
test.each([
  ['writing.saveDraft', NOWHERE, 'noProject'],
  ['writing.saveDraft', IN_OUTLINE, 'openWriting'],
  ['writing.saveDraft', IN_WRITING, 'noChapter'],
  ['selection.sendToAi', { ...IN_WRITING, hasChapter: true }, 'noSelection'],
  ['settings.focusSearch', NOWHERE, 'openSettings'],
  ['project.goToOutline', IN_WRITING, 'unavailable'],
  ['somebody.elses', IN_WRITING, 'unavailable'],
] as const)('%s in %o: %s', (commandId, context, reason) => {
  expect(unavailableReasonFor(commandId, context)).toBe(`command.palette.reason.${reason}`)
})

test('a page inside another takes a command over and gives it back', () => {
  const runs: string[] = []
  // Asks the registry anew at each call, since a listed command keeps the `run` that was active
  // when the list was made.
  const listed = () => listPaletteCommands(IN_WRITING).find(({ id }) => id === 'settings.focusSearch')
  const run = (name: string) => ({ run: () => void runs.push(name) })
  const leaveOuter = registerCommand('settings.focusSearch', run('outer'))
  const leaveInner = registerCommand('settings.focusSearch', run('inner'))
  listed()?.run?.()
  leaveInner()
  listed()?.run?.()
  leaveOuter()
  expect(runs).toEqual(['inner', 'outer'])
  // With no registration left the command is still listed, because it belongs to the catalogue,
  // and the reason comes from its scope.
  expect(listed()).toMatchObject({
    available: false,
    disabledReasonKey: 'command.palette.reason.openSettings',
  })
})

test('a command outside the catalogue comes last, for as long as a page brings it', () => {
  // Being unavailable does not hide a command: it is listed until its registration is taken back.
  const leave = registerCommand('nav.home', { run: () => {}, isAvailable: () => false })
  const ids = listPaletteCommands(NOWHERE).map(({ id }) => id)
  expect(ids.at(-1)).toBe('nav.home')
  leave()
  expect(listPaletteCommands(NOWHERE).map(({ id }) => id)).not.toContain('nav.home')
})
