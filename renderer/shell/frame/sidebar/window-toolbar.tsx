/*
 * Draws the window's back and forward buttons. It keeps no history of its own: the caller says
 * through the two flags which ways are open, and does the moving in the callbacks. A closed way
 * leaves its button in place but disabled, so the row doesn't shift.
 */
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../i18n/use-translation.ts'

interface WindowToolbarProps {
  canGoBack: boolean
  canGoForward: boolean
  onBack: () => void
  onForward: () => void
}

export function WindowToolbar({ canGoBack, canGoForward, onBack, onForward }: WindowToolbarProps) {
  const { t } = useTranslation()
  return (
    <nav aria-label={t('reference.window.navigation')} className="window-toolbar flex">
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon="chevronLeft"
        label={t('reference.window.back')}
        isDisabled={!canGoBack}
        onClick={onBack}
      />
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon="chevronRight"
        label={t('reference.window.forward')}
        isDisabled={!canGoForward}
        onClick={onForward}
      />
    </nav>
  )
}
