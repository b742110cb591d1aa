import { useEffect, useEffectEvent, useMemo } from 'react'
import type { AiAgentTaskReference, AssistantScope } from '../../../../shared/assistant/index.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import type { InvocableCommand } from '../../message/index.ts'
import { buildReferenceOptionGroups, filterReferenceGroups, type ReferenceOptionGroup } from './options.ts'

const NONE: readonly never[] = []
const PAGE = 100

/** Page after page: "@" finds whatever there is by its name. */
async function readAll<Item>(
  readPage: (cursor?: string) => Promise<{ items: Item[]; nextCursor: string | null }>,
): Promise<Item[]> {
  const all: Item[] = []
  let cursor: string | undefined
  do {
    const page = await readPage(cursor)
    all.push(...page.items)
    cursor = page.nextCursor ?? undefined
  } while (cursor)
  return all
}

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
  skills: readonly InvocableCommand[],
  isUsed: boolean,
  query?: string,
): ReferenceOptions {
  const { t } = useTranslation()
  const projectId = scope.scopeType === 'project' ? scope.projectId : undefined
  // Each for itself: one that can't be read takes none of the others along, and its last answer stays.
  const projects = useRead('references novels', () => quillVane.listProjects(), { isEnabled: isUsed })
  const chapters = useRead(
    `references chapters ${projectId}`,
    async () => (projectId ? quillVane.listChapters({ projectId }) : []),
    { isEnabled: isUsed },
  )
  const assets = useRead(`references assets ${projectId}`, () => quillVane.listAssets({ projectId }), {
    isEnabled: isUsed,
  })
  const books = useRead(
    'references books',
    () => readAll((cursor) => quillVane.listResearchCatalog({ kind: 'source', limit: PAGE, cursor })),
    { isEnabled: isUsed },
  )
  const reports = useRead(
    'references reports',
    () => readAll((cursor) => quillVane.listResearchCatalog({ kind: 'report', limit: PAGE, cursor })),
    { isEnabled: isUsed },
  )
  const templates = useRead(
    'references templates',
    () => readAll((cursor) => quillVane.listTemplates({ limit: PAGE, cursor })),
    { isEnabled: isUsed },
  )
  const isOpen = query !== undefined
  const refreshAll = useEffectEvent(() => {
    for (const { refresh } of [projects, chapters, assets, books, reports, templates]) void refresh()
  })
  useEffect(() => {
    if (isOpen) refreshAll()
  }, [isOpen])

  // A list holds only the beginning of each setting. The words may stand further on.
  const words = query?.trim() ?? ''
  const { value: found } = useRead(
    `references ${projectId} ${words}`,
    () => quillVane.listAssets({ projectId, query: words }),
    { isEnabled: words !== '' },
  )
  const [novels, ownChapters, ownAssets, allBooks, allReports, ownTemplates] = [
    projects.value ?? NONE,
    chapters.value ?? NONE,
    assets.value ?? NONE,
    books.value ?? NONE,
    reports.value ?? NONE,
    templates.value ?? NONE,
  ]
  // A long novel has thousands of them, and few messages need one: they are made for the first that does.
  const getGroups = useMemo(() => {
    let groups: ReferenceOptionGroup[] | undefined
    const where: AssistantScope = projectId ? { scopeType: 'project', projectId } : { scopeType: 'global' }
    const lists = {
      projects: novels,
      chapters: ownChapters,
      assets: ownAssets,
      books: allBooks,
      reports: allReports,
      templates: ownTemplates,
    }
    return () => (groups ??= buildReferenceOptionGroups(where, lists, skills, t))
  }, [projectId, novels, ownChapters, ownAssets, allBooks, allReports, ownTemplates, skills, t])
  return useMemo(() => {
    const fitting = new Set(found?.map(({ id }) => `asset:${id}`))
    return {
      find: (wanted) =>
        filterReferenceGroups(getGroups(), wanted, wanted.trim() === words ? fitting : undefined),
      listReferences: () =>
        getGroups().flatMap(({ options }) =>
          options.flatMap((option) => ('reference' in option ? option.reference : [])),
        ),
    }
  }, [getGroups, found, words])
}
