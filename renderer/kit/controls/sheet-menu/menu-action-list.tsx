/*
 * Turns menu data into list rows, with dividers and titled groups between them. Actions and
 * submenus share one row renderer, at the top level as well as inside a group, and a press goes to
 * one of two callbacks by kind. Nothing is kept here: running an action, closing the menu and
 * changing lists are left to the caller.
 */
import * as stylex from '@stylexjs/stylex'
import type { MouseEvent, ReactNode } from 'react'
import { Icon, renderIconSlot } from '../../icon/icon.tsx'
import { getInteractionModality } from '../../interaction/modality.ts'
import { rtlStyles } from '../../layout/rtl-styles.ts'
import { ListItem } from '../../list/list-item.tsx'
import { List } from '../../list/list.tsx'
import { Heading } from '../../text/heading.tsx'
import { spacing } from '../../tokens.stylex.ts'
import { Divider } from '../divider/divider.tsx'
import {
  isSubmenu,
  type MenuActionData,
  type MenuItemData,
  type MenuSubmenuData,
} from '../menu/menu-items.ts'

interface MenuActionListProps {
  items: readonly MenuItemData[]
  onSelect: (item: MenuActionData) => void
  onOpenSubmenu: (item: MenuSubmenuData) => void
}

const styles = stylex.create({
  heading: { paddingBlock: spacing[2], paddingInline: spacing[2] },
})

/** A menu that is given as data, as rows that a finger can hit. */
export function MenuBottomSheetActionList({ items, onSelect, onOpenSubmenu }: MenuActionListProps) {
  // The index serves as key where an item has no id, so items without one are matched by position
  // when the list changes.
  const renderEntry = (item: MenuActionData | MenuSubmenuData, index: number): ReactNode => {
    const isAction = !isSubmenu(item)
    const isDestructive = isAction && item.variant === 'destructive'
    return (
      <ListItem
        key={item.id ?? index}
        label={item.label}
        description={isAction ? item.description : undefined}
        startContent={renderIconSlot(item.icon, { size: 'sm', color: isDestructive ? 'error' : 'secondary' })}
        endContent={
          isAction ? item.endContent : <Icon icon="chevronRight" size="sm" xstyle={rtlStyles.mirrored} />
        }
        isDisabled={item.isDisabled}
        onClick={({ currentTarget }: MouseEvent<HTMLElement>) => {
          // Only after a pointer: keyboard users would lose their place in the list. It comes
          // before the callbacks, so focus is dropped before an action can move it.
          if (getInteractionModality() === 'pointer') dropFocusFrom(currentTarget)
          if (isAction) onSelect(item)
          else onOpenSubmenu(item)
        }}
      />
    )
  }
  return (
    <List density="spacious">
      {items.map((item, index) => {
        // An entry without a type is an action or a submenu. Once dividers are dealt with too,
        // what remains below is a group with items of its own.
        if (item.type === undefined) return renderEntry(item, index)
        if (item.type === 'divider') {
          return (
            <li key={index} role="presentation">
              <Divider />
            </li>
          )
        }
        return (
          <li key={item.id ?? index} role="presentation">
            <div role="group" aria-label={item.title}>
              {item.title && (
                <Heading level={4} xstyle={styles.heading}>
                  {item.title}
                </Heading>
              )}
              <List density="spacious">{item.items.map(renderEntry)}</List>
            </div>
          </li>
        )
      })}
    </List>
  )
}

/** After a finger the row would look chosen for as long as it is there. The row hears the click, its button has
 * the focus. */
function dropFocusFrom(row: HTMLElement): void {
  // Focus outside the row is left alone, so a press here can't take it from another element.
  const active = document.activeElement
  if (active instanceof HTMLElement && row.contains(active)) active.blur()
}
