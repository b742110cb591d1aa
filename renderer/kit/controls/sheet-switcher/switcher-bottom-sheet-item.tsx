/*
 * Draws one sheet of a switcher according to the phase that the switcher gives it. The phase
 * decides whether the panel is in, whether it takes presses and focus, and which transition is
 * awaited; the end of that transition is reported back, and the switcher answers with the next
 * phase. The panel is registered on the way, so that the switcher can measure and align it.
 */
import * as stylex from '@stylexjs/stylex'
import { useEffect, useLayoutEffect } from 'react'
import { spacing } from '../../tokens.stylex.ts'
import type { BottomSheetProps } from '../sheet/bottom-sheet-props.ts'
import { useSheetPanel } from '../sheet/use-sheet-panel.tsx'
import { waitForTransition } from '../sheet/wait-for-transition.ts'
import { focusPanel } from './focus-panel.ts'
import type { SheetPhase } from './sheet-stack.ts'
import { SheetSwitcherContext, type SheetSwitcher } from './switcher-context.ts'

/**
 * The place lets presses through to what lies behind it, and `inUse` gives them back to the panel
 * alone.
 */
const styles = stylex.create({
  place: {
    position: 'fixed',
    bottom: spacing[0],
    insetInline: spacing[0],
    pointerEvents: 'none',
  },
  hidden: { display: 'none' },
  top: { zIndex: 1 },
  inUse: { pointerEvents: 'auto' },
  fading: { opacity: 0 },
})

/**
 * A sheet counts as in use from the start of its way in. `exiting` is in neither set: it is still
 * presented but no longer in, which is what sends it out.
 */
const IN_USE: ReadonlySet<SheetPhase> = new Set(['active', 'entering'])
const RETAINED: ReadonlySet<SheetPhase> = new Set(['covered', 'aligning', 'fading'])
/** What moves in each phase that ends by itself. */
const MOVING_PROPERTIES: Partial<Record<SheetPhase, string>> = {
  entering: 'transform',
  aligning: 'transform',
  fading: 'opacity',
  exiting: 'transform',
}

/** One of the sheets of a switcher. */
export function SwitcherBottomSheetItem({
  switcher,
  sheetId = '',
  label,
  purpose = 'info',
  isOpen: _isOpen,
  onOpenChange: _onOpenChange,
  finalFocusRef,
  children,
  ...panel
}: BottomSheetProps & { switcher: SheetSwitcher }) {
  const { hasScrim, registerSheet, onMotionStart, onMotionEnd } = switcher
  // Without a name the sheet stays hidden and is not registered below.
  const phase = sheetId ? switcher.getPhase(sheetId) : 'hidden'
  const isInUse = IN_USE.has(phase)
  const isRetained = RETAINED.has(phase)

  const { panelRef, getPanelProps, render } = useSheetPanel({
    ...panel,
    isIn: isInUse || isRetained,
    isPresented: phase !== 'hidden',
    isPageHeld: hasScrim,
    canDismiss: purpose === 'info' && phase === 'active',
    onDismiss: switcher.close,
    onScrimOpacityChange: (opacity) => switcher.onScrimOpacityChange(sheetId, opacity),
  })

  useLayoutEffect(() => {
    if (!sheetId || !panelRef.current) return undefined
    // The function that comes back is the effect's cleanup, so the sheet is taken back when it
    // unmounts or its details change. As a layout effect it lets the switcher align the panels
    // before the browser paints.
    return registerSheet(sheetId, { panel: panelRef.current, label, purpose, finalFocusRef })
  }, [registerSheet, sheetId, panelRef, label, purpose, finalFocusRef])

  // Layout effects run before the effect below, so the start of a motion is reported ahead of its
  // end.
  useLayoutEffect(() => {
    if (phase === 'entering') onMotionStart(sheetId, phase)
  }, [onMotionStart, sheetId, phase])

  // Phases without a moving property wait for nothing. If a sheet turns from `entering` to
  // `exiting` midway, the cleanup drops the first wait, and only the end of `exiting` is reported.
  useEffect(() => {
    const property = MOVING_PROPERTIES[phase]
    if (!property) return undefined
    return waitForTransition(panelRef.current, property, () => onMotionEnd(sheetId, phase))
  }, [onMotionEnd, sheetId, phase, panelRef])

  // Depends on `isInUse` and not on the phase, so the step from `entering` to `active` does not
  // move focus again, while a covered sheet that returns gets it back.
  useEffect(() => {
    if (isInUse && panelRef.current) focusPanel(panelRef.current, hasScrim)
  }, [isInUse, hasScrim, panelRef])

  return (
    <div
      inert={isRetained}
      aria-hidden={isRetained || undefined}
      {...stylex.props(styles.place, phase === 'hidden' && styles.hidden, isInUse && styles.top)}
    >
      <div {...getPanelProps(isInUse && styles.inUse, phase === 'fading' && styles.fading)}>
        {/* A sheet that is opened from the content stands by itself. */}
        <SheetSwitcherContext value={undefined}>{render(children)}</SheetSwitcherContext>
      </div>
    </div>
  )
}
