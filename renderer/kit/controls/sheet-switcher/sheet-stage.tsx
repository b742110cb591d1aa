import * as stylex from '@stylexjs/stylex'
import {
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
  type Ref,
} from 'react'
import { ModalDialog } from '../../dialog/modal-dialog.tsx'
import { useLatest } from '../../hooks/latest.ts'
import { LayerDepthProvider, useLayerDismissal } from '../../layers/dismissal.ts'
import { spacing } from '../../tokens.stylex.ts'
import { sheetScrim } from '../sheet/sheet-scrim.ts'
import { useFinalFocus } from '../sheet/use-final-focus.ts'
import type { RegisteredSheet } from './switcher-context.ts'

interface SheetStageProps {
  ref: Ref<HTMLElement>
  hasScrim: boolean
  /** Those of the sheet in front. */
  label: string | undefined
  purpose?: RegisteredSheet['purpose']
  finalFocusRef: RegisteredSheet['finalFocusRef']
  onCloseRequest: () => void
  children: ReactNode
}

const styles = stylex.create({
  // It takes no room itself, so that every press beside a sheet is one outside.
  stage: {
    position: 'fixed',
    top: 'auto',
    bottom: spacing[0],
    insetInline: spacing[0],
    width: '100%',
    maxWidth: '100%',
    height: spacing[0],
    margin: spacing[0],
    padding: spacing[0],
    overflow: 'visible',
    borderStyle: 'none',
    outlineStyle: 'none',
    backgroundColor: 'transparent',
  },
})

/** Where the sheets of a switcher lie, over everything else in the window. */
export function SheetStage({ hasScrim, ref, purpose = 'info', ...props }: SheetStageProps) {
  return hasScrim ? (
    <ModalStage ref={ref} purpose={purpose} {...props} />
  ) : (
    <OpenStage purpose={purpose} {...props} />
  )
}

type StageProps = Omit<SheetStageProps, 'hasScrim' | 'ref' | 'purpose'> & {
  purpose: RegisteredSheet['purpose']
}

function ModalStage({ label, finalFocusRef, children, ...dialog }: StageProps & { ref: Ref<HTMLElement> }) {
  useFinalFocus(finalFocusRef)
  return (
    <ModalDialog {...dialog} aria-label={label} {...stylex.props(styles.stage, sheetScrim.backdrop)}>
      <OnceShown>{children}</OnceShown>
    </ModalDialog>
  )
}

function OpenStage({ label, purpose, finalFocusRef, onCloseRequest, children }: StageProps) {
  const stageRef = useRef<HTMLDivElement>(null)
  useLayerDismissal({
    isActive: true,
    onDismiss: onCloseRequest,
    escapeBehavior: purpose === 'required' ? 'block' : 'close',
    getContainer: () => stageRef.current,
  })
  const latest = useLatest(finalFocusRef)
  useLayoutEffect(() => {
    const stage = stageRef.current
    const leave = () => {
      // Whoever has gone on working in the page stays there.
      const hadFocus = stage?.contains(document.activeElement)
      stage?.hidePopover()
      if (hadFocus) latest.current?.current?.focus()
    }
    stage?.showPopover()
    return leave
  }, [latest])
  return (
    <div ref={stageRef} popover="manual" role="dialog" aria-label={label} {...stylex.props(styles.stage)}>
      <LayerDepthProvider>
        <OnceShown>{children}</OnceShown>
      </LayerDepthProvider>
    </div>
  )
}

/** A sheet measures itself when it comes, and what is not shown yet has no size. */
function OnceShown({ children }: { children: ReactNode }) {
  const [isShown, setIsShown] = useState(false)
  useEffect(() => startTransition(() => setIsShown(true)), [])
  return isShown && children
}
