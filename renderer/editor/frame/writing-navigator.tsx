import type { ReactNode } from 'react'
import { Dialog } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'

/** The chapters over the page, where there is no room for them beside it. */
export function WritingNavigator({ children, onClose }: { children: ReactNode; onClose: () => void }) {
  const { t } = useTranslation()
  return (
    <Dialog
      isOpen
      onOpenChange={onClose}
      aria-label={t('editor.tree.label')}
      width="var(--dialog-width-navigation)"
      maxHeight="calc(100dvh - 6rem)"
      position={{ start: 16, top: 48, bottom: 48 }}
      padding={0}
      // As high as it may be, so that the list scrolls and not all that stands above it.
      className="h-full"
    >
      {children}
    </Dialog>
  )
}
