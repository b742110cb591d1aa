import { useRef } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { quillVane, useAction } from '../../shell/index.ts'
import { useOpenNovel } from '../home/open-novel.ts'
import type { NovelForm } from './novel-form.ts'

/**
 * Makes a novel and opens it where it is written. Should a later step fail, the novel is there already: the
 * next attempt takes it over instead of making another.
 */
export function useCreateNovel() {
  const openNovel = useOpenNovel()
  const created = useRef<ProjectRecord>(undefined)

  return useAction(async (novel: NovelForm & { description: string }) => {
    created.current = created.current
      ? await quillVane.updateProjectMetadata({ id: created.current.id, ...novel })
      : await quillVane.createProject(novel)
    const { id: projectId } = created.current
    const project = await quillVane.updateProjectStatus(projectId, 'writing')
    const [firstChapter] = await quillVane.listChapters({ projectId })
    openNovel?.({ projectId, destination: 'writing', chapterId: firstChapter?.id ?? null })
    return project
  }, 'dashboard.createNovel.createFailed')
}
