import { Ellipsis } from 'lucide-react'
import { DropdownMenu, type MenuItemData } from '../../../../kit/index.ts'
import { cn, useTranslation } from '../../../../shell/index.ts'

interface RowEndProps {
  /** Of the row. */
  title: string
  items: readonly MenuItemData[]
  isShown?: boolean
}

/** What can be done with a row, shown at its end while the author is there. */
export function RowEnd({ title, items, isShown = false }: RowEndProps) {
  const { t } = useTranslation()
  return (
    <div
      className={cn(
        'absolute end-1 bottom-0.5 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-aria-expanded:opacity-100',
        isShown && 'opacity-100',
      )}
    >
      <DropdownMenu
        hasChevron={false}
        alignment="end"
        button={{
          variant: 'ghost',
          size: 'sm',
          isIconOnly: true,
          tabIndex: -1,
          icon: Ellipsis,
          label: t('editor.tree.rowActions', { title }),
        }}
        items={items}
      />
    </div>
  )
}
