/*
 * Offers the palette commands that do not depend on the open page: home, settings, a check for
 * updates and the window's zoom. The first three go through `useRegisteredCommand`, with callbacks
 * that change only when `navigate` does, since a new function would register the command anew. The
 * zoom steps call `registerCommand` directly, as they carry a `fixedKey`, which that hook does not
 * pass on.
 */
import { useNavigate } from '@tanstack/react-router'
import { useCallback, useEffect } from 'react'
import type { MessageKey } from '../i18n/translate.ts'
import { quillVane } from '../quill-vane.ts'
import { useUpdateStore } from '../updates/update-store.ts'
import { registerCommand } from './palette-registry.ts'
import { useRegisteredCommand } from './use-command-handler.ts'

/** Outside the catalogue a command is named by its id. */
const GO_HOME: MessageKey = 'shortcuts.cmd.goHome'
const OPEN_SETTINGS: MessageKey = 'shortcuts.cmd.openSettings'
const CHECK_FOR_UPDATES: MessageKey = 'updates.check'

/**
 * In order: the id, what is sent to `zoomWindow`, and the chord that the palette shows.
 */
const ZOOM: readonly [MessageKey, '+' | '-' | '0', string][] = [
  ['shortcuts.cmd.actualSize', '0', 'Mod+0'],
  ['shortcuts.cmd.zoomIn', '+', 'Mod+Plus'],
  ['shortcuts.cmd.zoomOut', '-', 'Mod+-'],
]

/** The ways that are open from everywhere. */
export function useNavigationCommands(): void {
  const navigate = useNavigate()
  const goHome = useCallback(() => void navigate({ to: '/' }), [navigate])
  const openSettings = useCallback(() => void navigate({ to: '/settings' }), [navigate])
  useRegisteredCommand(GO_HOME, goHome)
  useRegisteredCommand(OPEN_SETTINGS, openSettings)
  const checkForUpdates = useCallback(() => {
    // What comes of it stands there, also where the program does not update itself.
    void navigate({ to: '/settings', search: { tab: 'local' } })
    const { state, check } = useUpdateStore.getState()
    // As long as there is no `state`, neither comparison holds the check back.
    if (state?.status !== 'unsupported' && state?.status !== 'package-managed') void check()
  }, [navigate])
  useRegisteredCommand(CHECK_FOR_UPDATES, checkForUpdates)
  useEffect(() => {
    const stops = ZOOM.map(([id, key, fixedKey]) =>
      registerCommand(id, { run: () => void quillVane.zoomWindow(key).catch(() => {}), fixedKey }),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
}
