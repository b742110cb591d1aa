/*
 * Reads open and deleted novels together and answers questions about them by id. Until the read
 * has an answer, `open` is empty and each lookup gives undefined.
 */
import { useMemo } from 'react'
import type { ProjectLanguage } from '../../../../shared/novel/index.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'

/** The author's novels, those in the trash included: their assets stay in the library of all novels. */
export interface Novels {
  open: readonly { id: string; title: string; language: ProjectLanguage }[]
  labelOf: (projectId: string) => string | undefined
  /**
   * Undefined for a novel in the trash, as only open ones are searched.
   */
  languageOf: (projectId: string) => ProjectLanguage | undefined
  /** Why nothing of this novel can be opened. */
  closedReasonOf: (projectId: string) => string | undefined
}

export function useNovels(): Novels {
  const { t } = useTranslation()
  const { value } = useRead(
    'novels of the asset library',
    async () => {
      const [open, deleted] = await Promise.all([quillVane.listProjects(), quillVane.listDeletedProjects()])
      return { open: open.map(({ id, title, language }) => ({ id, title, language })), deleted }
    },
    { shows: ['novels'] },
  )
  // Keeps the same object until the data or the translation changes, so callers can depend on it.
  return useMemo(() => {
    const open = new Map(value?.open.map(({ id, title }) => [id, title]))
    const deleted = new Map(value?.deleted.map(({ id, title }) => [id, title]))
    return {
      open: value?.open ?? [],
      labelOf: (projectId) => open.get(projectId) ?? deleted.get(projectId),
      languageOf: (projectId) => value?.open.find(({ id }) => id === projectId)?.language,
      closedReasonOf: (projectId) => {
        const title = deleted.get(projectId)
        // Compared with undefined, not tested for truth: a deleted novel with an empty title still
        // has a reason.
        return title === undefined ? undefined : t('assets.detail.novelInTrash', { title })
      },
    }
  }, [value, t])
}
