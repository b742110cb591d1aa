import { useRef } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { quillVane, useAction, useAppStore, useProjectNavigation } from '../../shell/index.ts'
import { useCoverCommit } from './cover-picker/use-cover-commit.ts'
import type { NovelForm } from './novel-form.ts'

/**
 * Makes a novel and opens it where it is written. Should a later step fail, the novel is there already: the
 * next attempt takes it over instead of making another. A cover that can't be saved keeps nobody from writing.
 */
export function useCreateNovel() {
  const { openProject } = useProjectNavigation()
  const created = useRef<ProjectRecord>(undefined)
  const cover = useCoverCommit()

  return useAction(async (novel: NovelForm, coverToken?: string) => {
    created.current = created.current
      ? await quillVane.updateProjectMetadata({ id: created.current.id, ...novel })
      : await quillVane.createProject(novel)
    const { id: projectId } = created.current
    const hasCover = !coverToken || (await cover.run(projectId, coverToken))
    const project = await quillVane.updateProjectStatus(projectId, 'writing')
    const [firstChapter] = await quillVane.listChapters({ projectId })
    openProject({ projectId, destination: 'writing', chapterId: firstChapter?.id ?? null })
    useAppStore.getState().tellCoverMissing(!hasCover)
    return project
  }, 'dashboard.createNovel.createFailed')
}
