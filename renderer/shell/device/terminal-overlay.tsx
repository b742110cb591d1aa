import { useTranslation } from '../i18n/use-translation.ts'
import { TaskDialog } from '../shared-ui/dialogs/task-dialog.tsx'
import { LoadingState } from '../shared-ui/states/loading-state.tsx'
import { useLocalDataResetStore } from './reset-store.ts'

/** Over every window from the moment in which a reset begins until the program ends. */
export function LocalDataResetTerminalOverlay() {
  const { t } = useTranslation()
  const isTerminal = useLocalDataResetStore((reset) => reset.terminal)
  return (
    <TaskDialog
      isOpen={isTerminal}
      purpose="required"
      title={t('settings.dataReset.terminalTitle')}
      onKeyDownCapture={(event) => event.stopPropagation()}
    >
      <LoadingState>{t('settings.dataReset.terminalBody')}</LoadingState>
    </TaskDialog>
  )
}
