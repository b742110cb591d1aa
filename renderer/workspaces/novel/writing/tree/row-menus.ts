import { Pencil, Trash2 } from 'lucide-react'
import type { MenuItemData } from '../../../../kit/index.ts'
import type { Translate } from '../../../../shell/index.ts'

/** What can be done with a chapter, from the button in its row and by the second mouse button. */
export const chapterMenu = (
  id: string,
  {
    onEditChapter,
    onDeleteChapter,
  }: Record<'onEditChapter' | 'onDeleteChapter', (chapterId: string) => void>,
  t: Translate,
): MenuItemData[] => [
  { label: t('editor.tree.editChapter'), icon: Pencil, onClick: () => onEditChapter(id) },
  {
    label: t('editor.tree.deleteChapter'),
    icon: Trash2,
    variant: 'destructive',
    onClick: () => onDeleteChapter(id),
  },
]

export const volumeMenu = (
  id: string,
  { onEditVolume }: { onEditVolume: (volumeId: string) => void },
  t: Translate,
): MenuItemData[] => [{ label: t('editor.volume.editTitle'), icon: Pencil, onClick: () => onEditVolume(id) }]
