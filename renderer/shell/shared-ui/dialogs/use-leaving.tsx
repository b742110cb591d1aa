import { type ReactNode, useState } from 'react'
import { useTranslation } from '../../i18n/use-translation.ts'
import { ConfirmDialog } from './confirm-dialog.tsx'

/** Lets the author out of a dialog, and asks first when they would lose what they have written there. */
export function useLeaving(
  hasWritten: boolean,
  onClose: () => void,
): { leave: () => void; isAsked: boolean; question: ReactNode } {
  const { t } = useTranslation()
  const [isAsked, setAsked] = useState(false)
  return {
    isAsked,
    leave: () => (hasWritten ? setAsked(true) : onClose()),
    question: (
      <ConfirmDialog
        open={isAsked}
        title={t('common.unsaved.question')}
        confirmLabel={t('common.unsaved.discard')}
        cancelLabel={t('common.unsaved.keep')}
        onConfirm={() => {
          // What is left may open again in the same place.
          setAsked(false)
          onClose()
        }}
        onCancel={() => setAsked(false)}
      />
    ),
  }
}
