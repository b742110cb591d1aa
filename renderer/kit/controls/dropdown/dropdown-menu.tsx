import { lazy, Suspense, useState } from 'react'
import { useAdaptivePresentation } from '../presentation/use-adaptive-presentation.ts'
import { DropdownMenuPopover } from './dropdown-menu-popover.tsx'
import type { DropdownMenuProps } from './dropdown-menu-props.ts'

// No window of the application is small enough for it, so nobody loads it in vain.
const DropdownMenuBottomSheet = lazy(() => import('../sheet-menu/dropdown-menu-bottom-sheet.tsx'))

/** A button that opens a list of actions. */
export function DropdownMenu({
  presentation = 'popover',
  isMenuOpen: controlledIsOpen,
  onOpenChange,
  ...props
}: DropdownMenuProps) {
  const [ownIsOpen, setOwnIsOpen] = useState(false)
  const surface = useAdaptivePresentation(props.items ? presentation : 'popover')
  const presentationProps = {
    ...props,
    isMenuOpen: controlledIsOpen ?? ownIsOpen,
    onOpenChange: (isOpen: boolean) => {
      setOwnIsOpen(isOpen)
      onOpenChange?.(isOpen)
    },
  }
  if (surface === 'popover') return <DropdownMenuPopover {...presentationProps} />
  return (
    <Suspense fallback={null}>
      <DropdownMenuBottomSheet {...presentationProps} />
    </Suspense>
  )
}
