/*
 * Turns menu data into elements, choosing by the type of each item: no type means an entry, and
 * the others are dividers and sections. Entries with a submenu call renderDropdownItems again for
 * their own items, so menus nest to any depth. A section sends its items straight to renderEntry
 * and therefore holds entries and submenus, but no further sections or dividers.
 */
import * as stylex from '@stylexjs/stylex'
import type { ReactNode } from 'react'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, spacing, text } from '../../tokens.stylex.ts'
import { DropdownMenuDivider } from '../menu/dropdown-menu-divider.tsx'
import { DropdownMenuItem } from '../menu/dropdown-menu-item.tsx'
import {
  isSubmenu,
  type MenuActionData,
  type MenuItemData,
  type MenuSectionData,
  type MenuSubmenuData,
} from '../menu/menu-items.ts'
import { DropdownMenuSubMenu } from './dropdown-sub-menu.tsx'

const styles = stylex.create({
  heading: {
    paddingBlock: spacing[1],
    paddingInline: spacing[2],
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    userSelect: 'none',
  },
})

/** Draws a menu that is given as data. */
export function renderDropdownItems(items: readonly MenuItemData[]): ReactNode[] {
  return items.map((item, index) => {
    if (item.type === undefined) return renderEntry(item, index)
    if (item.type === 'divider') return <DropdownMenuDivider key={index} />
    if (item.type === 'section') return renderSection(item, index)
    // Reached only by data that breaks the types; such an item is left out and the rest of the
    // menu still appears.
    return null
  })
}

function renderEntry(item: MenuActionData | MenuSubmenuData, index: number): ReactNode {
  // The id serves as the key, and items and type steer the choice here; none of them reaches the
  // component as a prop.
  const { id, items: _items, type: _type, ...entry } = item
  // The index is the fallback, so entries without an id are matched by position when the list
  // changes.
  const key = id ?? index
  if (!isSubmenu(item)) return <DropdownMenuItem key={key} {...entry} />
  return (
    <DropdownMenuSubMenu key={key} {...entry}>
      {renderDropdownItems(item.items)}
    </DropdownMenuSubMenu>
  )
}

function renderSection({ id, title, items }: MenuSectionData, index: number): ReactNode {
  return (
    <div key={id ?? index} role="group" aria-label={title}>
      {Boolean(title) && (
        <div
          aria-hidden="true"
          {...mergeProps(themeProps('dropdown-menu-section-heading'), stylex.props(styles.heading))}
        >
          {title}
        </div>
      )}
      {items.map(renderEntry)}
    </div>
  )
}
