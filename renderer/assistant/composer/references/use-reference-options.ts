import { useEffect, useMemo } from 'react'
import type { AiAgentTaskReference, AssistantScope } from '../../../../shared/assistant/index.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { buildReferenceOptionGroups, filterReferenceGroups, type ReferenceOptionGroup } from './options.ts'

interface ReferenceOptions {
  /** Those that fit the words after an "@". */
  find: (query: string) => ReferenceOptionGroup[]
  /** Everything that a message can point at. */
  listReferences: () => readonly AiAgentTaskReference[]
}

/**
 * What a message can point at, from the moment when the field is first used. With each "@" the lists are read anew, and
 * the old ones serve meanwhile. `query` is what stands behind the "@" now.
 */
export function useReferenceOptions(
  scope: AssistantScope,
  isUsed: boolean,
  query?: string,
): ReferenceOptions {
  const { t } = useTranslation()
  const projectId = scope.scopeType === 'project' ? scope.projectId : undefined
  const { value: lists, refresh } = useRead(
    `references ${projectId}`,
    async () => {
      const [projects, chapters, assets] = await Promise.all([
        quillVane.listProjects(),
        projectId ? quillVane.listChapters({ projectId }) : [],
        quillVane.listAssets({ projectId }),
      ])
      return { projects, chapters, assets }
    },
    { isEnabled: isUsed },
  )
  const isOpen = query !== undefined
  useEffect(() => {
    if (isOpen) void refresh()
  }, [isOpen, refresh])

  // A list holds only the beginning of each setting. The words may stand further on.
  const words = query?.trim() ?? ''
  const { value: found } = useRead(
    `references ${projectId} ${words}`,
    () => quillVane.listAssets({ projectId, query: words }),
    { isEnabled: words !== '' },
  )
  // A long novel has thousands of them, and few messages need one: they are made for the first that does.
  const getGroups = useMemo(() => {
    let groups: ReferenceOptionGroup[] | undefined
    const where: AssistantScope = projectId ? { scopeType: 'project', projectId } : { scopeType: 'global' }
    return () => (groups ??= lists ? buildReferenceOptionGroups(where, lists, t) : [])
  }, [projectId, lists, t])
  return useMemo(() => {
    const fitting = new Set(found?.map(({ id }) => `asset:${id}`))
    return {
      find: (wanted) =>
        filterReferenceGroups(getGroups(), wanted, wanted.trim() === words ? fitting : undefined),
      listReferences: () => getGroups().flatMap(({ options }) => options.map(({ reference }) => reference)),
    }
  }, [getGroups, found, words])
}
