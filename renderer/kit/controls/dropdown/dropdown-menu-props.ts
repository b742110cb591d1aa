import type { HTMLAttributes, MouseEvent, ReactNode } from 'react'
import type { ButtonProps } from '../../button/button.tsx'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { LayerAlignment, LayerPlacement } from '../../layers/position.ts'
import type { MenuItemData } from '../menu/menu-items.ts'
import type { ListPresentation } from '../presentation/use-adaptive-presentation.ts'

export interface DropdownMenuProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'onClick' | 'children'> {
  /** The trigger. */
  button?: Omit<ButtonProps, 'label'> & { label?: string; [attribute: `data-${string}`]: string | undefined }
  /** The menu as data … */
  items?: readonly MenuItemData[]
  /** … or as entries of its own. */
  children?: ReactNode
  /** Only a menu given as data can become a sheet. */
  presentation?: ListPresentation
  /** Given, the page decides; without it the menu keeps its own state. */
  isMenuOpen?: boolean
  onOpenChange?: (isOpen: boolean) => void
  hasChevron?: boolean
  menuWidth?: number | string
  placement?: LayerPlacement
  alignment?: LayerAlignment
  /** Called on every click of the trigger, before the menu opens or closes. */
  onClick?: (event: MouseEvent<HTMLElement>) => void
}

/** What both surfaces are given: the state is decided, and every change is reported. */
export type DropdownMenuPresentationProps = Omit<
  DropdownMenuProps,
  'presentation' | 'isMenuOpen' | 'onOpenChange'
> & {
  isMenuOpen: boolean
  onOpenChange: (isOpen: boolean) => void
}
