import { Pencil, Trash2 } from 'lucide-react'
import type { MenuItemData } from '../../../../kit/index.ts'
import type { Translate } from '../../../../shell/index.ts'
import type { ChapterRowActions } from './chapter-row.tsx'
import type { VolumeRowActions } from './volume-row.tsx'

/** What can be done with a chapter, from the button in its row and by the second mouse button. */
export const chapterMenu = (
  id: string,
  { onEditChapter, onDeleteChapter }: Pick<ChapterRowActions, 'onEditChapter' | 'onDeleteChapter'>,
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
  { onEditVolume }: Pick<VolumeRowActions, 'onEditVolume'>,
  t: Translate,
): MenuItemData[] => [{ label: t('editor.volume.editTitle'), icon: Pencil, onClick: () => onEditVolume(id) }]
