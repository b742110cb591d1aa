import * as stylex from '@stylexjs/stylex'
import { useEffect, useRef } from 'react'
import { ModalDialog } from '../../dialog/modal-dialog.tsx'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, layout, radius, shadow, spacing } from '../../tokens.stylex.ts'
import type { BottomSheetProps } from './bottom-sheet-props.ts'
import { useMobileKeyboard } from './use-mobile-keyboard.ts'
import { useSheetDrag } from './use-sheet-drag.ts'
import { waitForTransition } from './wait-for-transition.ts'

const enter = stylex.keyframes({ from: { transform: 'translateY(100%)' } })
const STILL = '@media (prefers-reduced-motion: reduce)'

const styles = stylex.create({
  sheet: {
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    position: 'fixed',
    top: 'auto',
    bottom: spacing[0],
    insetInline: spacing[0],
    width: '100%',
    maxWidth: '100%',
    maxHeight: `calc(100dvh - ${spacing[12]})`,
    margin: spacing[0],
    padding: spacing[0],
    overflow: 'hidden',
    borderStyle: 'none',
    borderStartStartRadius: radius.page,
    borderStartEndRadius: radius.page,
    backgroundColor: color.backgroundPopover,
    boxShadow: shadow.high,
    color: color.textPrimary,
    transform: 'translateY(var(--_sheet-offset, 0px))',
    transitionProperty: 'transform',
    transitionDuration: { default: duration.medium, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
    animationName: { default: enter, [STILL]: 'none' },
    animationDuration: duration.medium,
    animationTimingFunction: layout.easeStandard,
    '::backdrop': {
      backgroundColor: layout.overlayScrim,
      opacity: 'var(--_sheet-scrim-opacity, 1)',
    },
  },
  capped: { height: '100dvh' },
  gone: { transform: 'translateY(100%)', '::backdrop': { opacity: 0 } },
  handle: {
    display: 'flex',
    justifyContent: 'center',
    flexShrink: 0,
    paddingBlock: spacing[2],
    touchAction: 'none',
  },
  grip: {
    width: spacing[8],
    height: spacing[1],
    borderRadius: radius.full,
    backgroundColor: color.borderEmphasized,
  },
  body: {
    flexGrow: 1,
    minHeight: 0,
    marginBlockEnd: 'var(--_sheet-layout-offset, 0px)',
    overflowY: 'auto',
    overscrollBehavior: 'contain',
    '::after': { content: '""', display: 'block', height: 'var(--_sheet-keyboard-inset, 0px)' },
  },
})

/** The sheet itself, from its way in to its way out. */
export default function PresentedSheet({
  isOpen,
  onOpenChange,
  onGone,
  label,
  height = 'capped',
  snapPoints,
  purpose = 'info',
  xstyle,
  className,
  style,
  children,
}: Omit<BottomSheetProps, 'finalFocusRef'> & { onGone: () => void }) {
  const sheetRef = useRef<HTMLElement>(null)
  const handleRef = useRef<HTMLDivElement>(null)
  const bodyRef = useRef<HTMLDivElement>(null)
  const close = () => onOpenChange?.(false)
  useSheetDrag({
    sheetRef,
    handleRef,
    bodyRef,
    isPresented: isOpen,
    snapPoints,
    canDismiss: purpose === 'info',
    onDismiss: close,
  })
  useMobileKeyboard(bodyRef, isOpen)

  useEffect(() => {
    if (isOpen) return undefined
    return waitForTransition(sheetRef.current, 'transform', onGone)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- one departure, whatever the owner draws meanwhile
  }, [isOpen])

  return (
    <ModalDialog
      ref={sheetRef}
      purpose={purpose}
      onCloseRequest={close}
      aria-label={label}
      {...mergeProps(
        themeProps('bottom-sheet', { height }),
        stylex.props(styles.sheet, height === 'capped' && styles.capped, !isOpen && styles.gone, xstyle),
        className,
        style,
      )}
    >
      <div ref={handleRef} aria-hidden="true" {...stylex.props(styles.handle)}>
        <span {...stylex.props(styles.grip)} />
      </div>
      <div ref={bodyRef} {...stylex.props(styles.body)}>
        {children}
      </div>
    </ModalDialog>
  )
}
