import * as stylex from '@stylexjs/stylex'
import { useEffect } from 'react'
import { ModalDialog } from '../../dialog/modal-dialog.tsx'
import { spacing } from '../../tokens.stylex.ts'
import type { BottomSheetProps } from './bottom-sheet-props.ts'
import { sheetScrim } from './sheet-scrim.ts'
import { useFinalFocus } from './use-final-focus.ts'
import { useSheetPanel } from './use-sheet-panel.tsx'
import { waitForTransition } from './wait-for-transition.ts'

const styles = stylex.create({
  sheet: {
    // Until it is shown it would lie in the page.
    display: { default: 'none', ':is([open])': 'flex' },
    position: 'fixed',
    top: 'auto',
    bottom: spacing[0],
    insetInline: spacing[0],
  },
})

/** A sheet by itself, from its way in to its way out. */
export default function PresentedSheet({
  isOpen = false,
  onOpenChange,
  onGone,
  label,
  purpose = 'info',
  finalFocusRef,
  sheetId: _sheetId,
  children,
  ...panel
}: BottomSheetProps & { onGone: () => void }) {
  useFinalFocus(finalFocusRef)
  const close = () => onOpenChange?.(false)
  const { panelRef, getPanelProps, render } = useSheetPanel({
    ...panel,
    isIn: isOpen,
    isPresented: true,
    isPageHeld: true,
    canDismiss: purpose === 'info',
    onDismiss: close,
    onScrimOpacityChange: (opacity) =>
      panelRef.current?.style.setProperty('--_sheet-scrim-opacity', String(opacity)),
  })

  useEffect(() => {
    if (isOpen) return undefined
    return waitForTransition(panelRef.current, 'transform', onGone)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- one departure, whatever the owner draws meanwhile
  }, [isOpen])

  return (
    <ModalDialog
      purpose={purpose}
      onCloseRequest={close}
      aria-label={label}
      // On its way out a second press, or a key that is held down, must not act again.
      inert={!isOpen}
      {...getPanelProps(styles.sheet, sheetScrim.backdrop)}
    >
      {render(children)}
    </ModalDialog>
  )
}
