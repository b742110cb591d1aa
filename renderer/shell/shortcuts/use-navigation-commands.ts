import { useNavigate } from '@tanstack/react-router'
import { useCallback } from 'react'
import type { MessageKey } from '../i18n/translate.ts'
import { useRegisteredCommand } from './use-command-handler.ts'

/** Outside the catalogue a command is named by its id. */
const GO_HOME: MessageKey = 'shortcuts.cmd.goHome'
const OPEN_SETTINGS: MessageKey = 'shortcuts.cmd.openSettings'

/** The ways that are open from everywhere. */
export function useNavigationCommands(): void {
  const navigate = useNavigate()
  const goHome = useCallback(() => void navigate({ to: '/' }), [navigate])
  const openSettings = useCallback(() => void navigate({ to: '/settings' }), [navigate])
  useRegisteredCommand(GO_HOME, goHome)
  useRegisteredCommand(OPEN_SETTINGS, openSettings)
}
