/*
 * Draws the overflow menu of one novel: an icon button whose menu has a single destructive entry.
 * Choosing it only calls `onDelete`, so confirming and deleting are left to the caller. The title
 * is part of the button's label, which tells the menus of several novels apart.
 */
import { Ellipsis, Trash2 } from 'lucide-react'
import { DropdownMenu } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'

interface ProjectActionsProps {
  title: string
  onDelete: () => void
}

/** What can be done with a novel from the shelf. */
export function ProjectActions({ title, onDelete }: ProjectActionsProps) {
  const { t } = useTranslation()
  return (
    <DropdownMenu
      hasChevron={false}
      alignment="end"
      button={{
        variant: 'ghost',
        size: 'md',
        isIconOnly: true,
        icon: Ellipsis,
        label: `${title} · ${t('dashboard.projectShelf.moreActions')}`,
        className: 'home-project-menu',
      }}
      items={[
        {
          label: t('dashboard.projectShelf.deleteNovel'),
          icon: Trash2,
          variant: 'destructive',
          onClick: onDelete,
        },
      ]}
    />
  )
}
