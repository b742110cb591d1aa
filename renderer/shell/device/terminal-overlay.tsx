/*
 * Lays a dialog over the window while either store says that a reset or an update is under way.
 * Both flags are read by subscription, so the dialog appears as soon as one turns true.
 */
import { useTranslation } from '../i18n/use-translation.ts'
import { TaskDialog } from '../shared-ui/dialogs/task-dialog.tsx'
import { LoadingState } from '../shared-ui/states/loading-state.tsx'
import { useUpdateStore } from '../updates/update-store.ts'
import { useLocalDataResetStore } from './reset-store.ts'

/** Over every window from the moment in which a reset or an update begins until the program ends. */
export function TerminalOverlay() {
  const { t } = useTranslation()
  const isResetting = useLocalDataResetStore((reset) => reset.terminal)
  const isUpdating = useUpdateStore((updates) => updates.isPreparing)
  // If both flags are set, the reset's texts win. Keys are stopped in the capture phase, before
  // React handlers further in see them.
  return (
    <TaskDialog
      isOpen={isResetting || isUpdating}
      purpose="required"
      title={t(isResetting ? 'settings.dataReset.terminalTitle' : 'updates.preparing')}
      onKeyDownCapture={(event) => event.stopPropagation()}
    >
      <LoadingState>
        {t(isResetting ? 'settings.dataReset.terminalBody' : 'updates.preparingBody')}
      </LoadingState>
    </TaskDialog>
  )
}
