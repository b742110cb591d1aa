/*
 * Shows a selector's list in a bottom sheet under the label of its field, which also names the
 * sheet. Each opening moves focus to the given target from inside the content, while the place for
 * focus after closing is passed on to the sheet.
 */
import * as stylex from '@stylexjs/stylex'
import { useEffect, type ReactNode, type RefObject } from 'react'
import { useLatest } from '../../hooks/latest.ts'
import { Heading } from '../../text/heading.tsx'
import { spacing } from '../../tokens.stylex.ts'
import { MenuBottomSheet } from '../sheet-menu/menu-bottom-sheet.tsx'
import { LastShown } from '../sheet/last-shown.tsx'

interface SelectorBottomSheetProps {
  children: ReactNode
  finalFocusRef?: RefObject<HTMLElement | null>
  initialFocusRef?: RefObject<HTMLElement | null>
  isOpen: boolean
  label: string
  onOpenChange: (isOpen: boolean) => void
}

const styles = stylex.create({
  content: { width: '100%' },
  heading: { marginBlockEnd: spacing[2], marginInline: spacing[3] },
})

/** The list of a selector in a sheet, under the name of its field. */
export function SelectorBottomSheet({
  children,
  finalFocusRef,
  initialFocusRef,
  isOpen,
  label,
  onOpenChange,
}: SelectorBottomSheetProps) {
  return (
    <MenuBottomSheet isOpen={isOpen} onOpenChange={onOpenChange} label={label} finalFocusRef={finalFocusRef}>
      <div {...stylex.props(styles.content)}>
        <Heading level={3} xstyle={styles.heading}>
          {label}
        </Heading>
        <LastShown isOpen={isOpen}>{children}</LastShown>
        <InitialFocus isOpen={isOpen} targetRef={initialFocusRef} />
      </div>
    </MenuBottomSheet>
  )
}

/**
 * Draws nothing and is there for its effect, which follows isOpen alone.
 */
function InitialFocus({ isOpen, targetRef }: { isOpen: boolean; targetRef?: RefObject<HTMLElement | null> }) {
  // Only once for each opening: afterwards the author decides where focus is.
  const latest = useLatest(targetRef)
  // The owner may build a new ref object at each render. As a dependency it would run the effect
  // again and pull focus back, so it is read through latest instead.
  useEffect(() => {
    if (!isOpen) return undefined
    // The target is looked up a frame after opening, when the content has had time to be drawn; a
    // missing target is passed over. Closing before that frame cancels the move.
    const frame = requestAnimationFrame(() => latest.current?.current?.focus({ preventScroll: true }))
    return () => cancelAnimationFrame(frame)
  }, [isOpen, latest])
  return null
}
