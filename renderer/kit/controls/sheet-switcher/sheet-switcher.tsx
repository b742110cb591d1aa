/*
 * Turns the name of the active sheet into a stack of sheets with phases, and draws the stage
 * around them while the stack holds anything. A new `activeSheet` changes the stack during
 * rendering; the items then read their phases through the context, register their panels and
 * report when a motion starts or ends, which moves the stack on. Heights and scrim opacities come
 * back from the panels and are written as custom properties, without a render.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLatest } from '../../hooks/latest.ts'
import { visibleHeightOf } from '../sheet/sheet-motion.ts'
import type { BottomSheetSwitcherProps } from './bottom-sheet-switcher.tsx'
import { beginEntering, endMotion, isLeaving, moveTo, phaseOf, type SheetStack } from './sheet-stack.ts'
import { SheetStage } from './sheet-stage.tsx'
import { SwitcherBottomSheetItem } from './switcher-bottom-sheet-item.tsx'
import { SheetSwitcherContext, type RegisteredSheet, type SheetSwitcher } from './switcher-context.ts'

/** Keeps the stack of sheets, and the place in the window where they lie. */
export default function LoadedSheetSwitcher({
  activeSheet,
  onActiveSheetChange,
  hasScrim = true,
  children,
}: BottomSheetSwitcherProps) {
  // Starts at null, so a sheet that is active on the first render counts as a change and enters
  // the stack like a later one.
  const [recorded, setRecorded] = useState<string | null>(null)
  /** The active sheet, and after it the one that was. */
  const [front, setFront] = useState('')
  const [stack, setStack] = useState<SheetStack>([])
  const [sheets, setSheets] = useState<Readonly<Record<string, RegisteredSheet>>>({})

  // Setting state while rendering makes React draw again before it goes on to the children, so
  // they see no stack that lags behind. Recording the name ends the repetition after one round.
  if (recorded !== activeSheet) {
    setRecorded(activeSheet)
    setStack(moveTo(stack, activeSheet))
    // On closing, the last name is kept, so that the stage still has its label and focus target
    // while that sheet leaves.
    if (activeSheet !== null) setFront(activeSheet)
  } else if (stack.some((sheet) => isLeaving(sheet) && !sheets[sheet.id])) {
    // Taken away by its owner, it will never say that it has gone.
    setStack(stack.filter((sheet) => !isLeaving(sheet) || sheets[sheet.id]))
  }

  // Whichever reaches higher than the sheet in front moves down behind it.
  useLayoutEffect(() => {
    const frontPanel = activeSheet === null ? undefined : sheets[activeSheet]?.panel
    if (!frontPanel) return
    const height = visibleHeightOf(frontPanel)
    for (const { panel } of Object.values(sheets)) {
      // With 400 px of the front sheet visible, one that shows 600 px moves down by 200; one that
      // shows 300 px gets 0 and stays.
      const offset = Math.max(0, visibleHeightOf(panel) - height)
      panel.style.setProperty('--_sheet-alignment', `${offset}px`)
    }
  }, [activeSheet, stack, sheets])

  const stageRef = useRef<HTMLElement>(null)
  const scrimOpacities = useRef(new Map<string, number>())
  const latest = useLatest({ activeSheet, onActiveSheetChange })
  // The callbacks read the owner's props through `latest`, so they stay the same when the owner
  // passes a new function. Otherwise the items would register again and restart their waits for
  // transitions.
  const actions = useMemo(() => {
    const drawScrim = () => {
      const active = latest.current.activeSheet
      const opacity = active === null ? 0 : (scrimOpacities.current.get(active) ?? 1)
      stageRef.current?.style.setProperty('--_sheet-scrim-opacity', String(opacity))
    }
    return {
      drawScrim,
      registerSheet: (id: string, sheet: RegisteredSheet) => {
        setSheets((others) => ({ ...others, [id]: sheet }))
        // An item whose label changes takes itself back and registers again in one commit; both
        // updates are queued together, so no render finds it missing.
        return () => setSheets(({ [id]: _gone, ...others }) => others)
      },
      onMotionStart: (id: string) => setStack((current) => beginEntering(current, id)),
      onMotionEnd: (id: string, phase: Parameters<SheetSwitcher['onMotionEnd']>[1]) =>
        setStack((current) => endMotion(current, id, phase)),
      onScrimOpacityChange: (id: string, opacity: number) => {
        scrimOpacities.current.set(id, opacity)
        drawScrim()
      },
      close: () => latest.current.onActiveSheetChange(null),
    }
  }, [latest])
  // A switch between sheets brings no report of its own: from one that peeks at 0.4 to one that
  // has reported nothing, the scrim goes to 1 here.
  useLayoutEffect(() => actions.drawScrim(), [actions, activeSheet])

  const switcher = useMemo<SheetSwitcher>(
    () => ({
      ...actions,
      Item: SwitcherBottomSheetItem,
      hasScrim,
      // Reads the stack of this render, so every change of the stack makes a new context value and
      // the items draw their new phases.
      getPhase: (id) => phaseOf(stack, id),
    }),
    [actions, hasScrim, stack],
  )

  const isPresented = stack.length > 0
  const { label, purpose, finalFocusRef } = sheets[front] ?? {}
  return (
    isPresented && (
      <SheetStage
        ref={stageRef}
        hasScrim={hasScrim}
        label={label}
        purpose={purpose}
        finalFocusRef={finalFocusRef}
        onCloseRequest={actions.close}
      >
        <SheetSwitcherContext value={switcher}>{children}</SheetSwitcherContext>
      </SheetStage>
    )
  )
}
