import { useState, type ReactNode } from 'react'
import type { KitStyles } from '../../hooks/merge-props.ts'
import { Icon, type IconSlot } from '../../icon/icon.tsx'
import { ContextMenu } from '../dropdown/context-menu.tsx'
import type { MenuActionData, MenuDividerData } from '../menu/menu-items.ts'

/** An entry of the menu of a cell. */
export interface TableAction {
  id: string
  label: ReactNode
  /** Actions of one group stand together, apart from the others. */
  group?: string
  checked?: boolean
  icon?: IconSlot
  disabled?: boolean
  onSelect?: () => void
  variant?: MenuActionData['variant']
}

/** A function is asked each time its menu opens. */
export type TableActions = readonly TableAction[] | (() => readonly TableAction[])

type ContextMenuOption = MenuActionData | MenuDividerData

/** Groups keep the order of their first action, and actions their order within the group. */
export function toContextMenuOptions(actions: readonly TableAction[]): ContextMenuOption[] {
  const groups = new Map<string, ContextMenuOption[]>()
  for (const action of actions) {
    const group = action.group ?? '__ungrouped__'
    groups.set(group, [...(groups.get(group) ?? []), toOption(action)])
  }
  return [...groups.values()].flatMap((options, index) =>
    index === 0 ? options : [{ type: 'divider' }, ...options],
  )
}

function toOption({ id, label, checked, icon, disabled, onSelect, variant }: TableAction): ContextMenuOption {
  return {
    label: typeof label === 'string' ? label : id,
    icon: checked ? <Icon icon="check" size="xsm" /> : icon,
    isDisabled: disabled,
    onClick: onSelect,
    variant,
  }
}

/** Gives an element a context menu, if there is anything to put into it. */
export function wrapInTableContextMenu(
  element: ReactNode,
  actions: TableActions | undefined,
  triggerXstyle?: KitStyles,
): ReactNode {
  if (typeof actions === 'function') {
    return (
      <LazyTableContextMenu getActions={actions} triggerXstyle={triggerXstyle}>
        {element}
      </LazyTableContextMenu>
    )
  }
  if (!hasTableActions(actions)) return element
  return (
    <ContextMenu items={toContextMenuOptions(actions)} triggerXstyle={triggerXstyle}>
      {element}
    </ContextMenu>
  )
}

export function hasTableActions(actions: TableActions | undefined): actions is TableActions {
  return actions !== undefined && (typeof actions === 'function' || actions.length > 0)
}

const NO_OPTIONS: readonly ContextMenuOption[] = []

/** Works out its entries when it opens, and not for every cell of a table that is drawn. */
function LazyTableContextMenu({
  getActions,
  triggerXstyle,
  children,
}: {
  getActions: () => readonly TableAction[]
  triggerXstyle?: KitStyles
  children: ReactNode
}) {
  const [options, setOptions] = useState(NO_OPTIONS)
  return (
    <ContextMenu
      items={options}
      triggerXstyle={triggerXstyle}
      onOpenChange={(isOpen) => setOptions(isOpen ? toContextMenuOptions(getActions()) : NO_OPTIONS)}
    >
      {children}
    </ContextMenu>
  )
}
