/*
 * Lists the memories of one novel, with their number and total length against the budget, and lets
 * the author add, change and delete them. MemoryList does the editing through a store built here,
 * which adds the one thing that is special to a novel: a memory may hold only from a certain
 * chapter on. The chapter numbers are read separately, to name that chapter or to tell that it was
 * deleted.
 */
import { useMemo } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { type AgentMemory, CONTEXT_MEMORY_BUDGETS } from '../../../../shared/story/index.ts'
import { Badge } from '../../../kit/index.ts'
import { quillVane, StatusMessage, useChapterTitles, useRead, useTranslation } from '../../../shell/index.ts'
import { MemoryList, type MemoryStore } from '../../settings/assistant/index.ts'
import { SectionHeader } from './section-header.tsx'

/** What the assistant keeps in mind of this novel. */
export function NovelMemory({ project: { id: projectId } }: { project: ProjectRecord }) {
  const { t, lang } = useTranslation()
  const list = () => quillVane.listAgentMemories({ projectId })
  const memories = useRead(`novel memories:${projectId}`, list, { shows: ['memories'], projectId })
  // Undefined until the chapters are there. Until then no memory counts as lost, so that no
  // warning shows and no update clears a chapter that may well exist.
  const numberOf = useChapterNumbers(projectId)
  /** The chapter from which it holds was deleted. */
  const isLost = ({ visibleFromChapterId: id }: AgentMemory) =>
    id !== null && numberOf !== undefined && numberOf(id) === undefined

  // Built anew on each render, so that its methods work with the latest memories and chapter
  // numbers. The key contains the project id, which keeps novels apart.
  const store: MemoryStore<AgentMemory> = {
    key: `quillVane_novelMemory:${projectId}`,
    list,
    // The second argument is the memory that the new one replaces, when it was deleted elsewhere
    // during editing. Its chapter is carried over unless that was deleted too.
    create: (content, gone) =>
      quillVane.createAgentMemory({
        projectId,
        content,
        // It would tell the assistant too early.
        ...(gone && !isLost(gone) && { visibleFromChapterId: gone.visibleFromChapterId }),
      }),
    // Saving a memory whose chapter was deleted also sets the chapter to null, so that it holds
    // from the start and the warning goes away. For any other memory nothing is added to the
    // change.
    update(change) {
      const memory = memories.value?.find(({ id }) => id === change.id)
      return quillVane.updateAgentMemory({
        ...change,
        ...(memory && isLost(memory) && { visibleFromChapterId: null }),
      })
    },
    delete: (id) => quillVane.deleteAgentMemory(id),
  }
  return (
    <section aria-labelledby="novel-memory" className="flex flex-col gap-6">
      <SectionHeader
        id="novel-memory"
        title={t('novel.settings.nav.memory')}
        description={t('novel.settings.memoryDescription')}
      />
      {memories.value && (
        <p className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
          {t('settings.aiMemory.countSummary', {
            count: memories.value.length.toLocaleString(lang),
            used: memories.value
              .reduce((total, { content }) => total + content.length, 0)
              .toLocaleString(lang),
            max: CONTEXT_MEMORY_BUDGETS.project.maxContextChars.toLocaleString(lang),
          })}
        </p>
      )}
      <MemoryList
        store={store}
        memories={memories}
        renderNote={(memory) => {
          if (isLost(memory))
            return (
              <StatusMessage
                tone="warning"
                announce={false}
                className="mt-1 text-(length:--text-supporting-size) text-(--color-text-warning)"
              >
                {t('novel.settings.memoryChapterGone')}
              </StatusMessage>
            )
          // Stays empty for a memory without a chapter and while the chapters are still being
          // read; no badge is shown then.
          const chapter = memory.visibleFromChapterId && numberOf?.(memory.visibleFromChapterId)
          return (
            chapter && <Badge className="mt-1" label={t('novel.settings.memoryVisibleFrom', { chapter })} />
          )
        }}
      />
    </section>
  )
}

/** Absent until the chapters have been read. */
function useChapterNumbers(projectId: string): ((chapterId: string) => number | undefined) | undefined {
  const { value: contents } = useChapterTitles(projectId)
  // Puts the loose chapters and those of each volume into one map from id to orderIndex. With {
  // id: 'rain', orderIndex: 7 } the function returns 7 for 'rain' and undefined for an id that is
  // not there, which is how a deleted chapter is recognised.
  return useMemo(() => {
    if (!contents) return undefined
    const chapters = [contents.loose, ...contents.volumes.map((volume) => volume.chapters)].flat()
    const numbers = new Map(chapters.map(({ id, orderIndex }) => [id, orderIndex]))
    return (chapterId) => numbers.get(chapterId)
  }, [contents])
}
