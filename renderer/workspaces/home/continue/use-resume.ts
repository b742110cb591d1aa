import type { ChapterDetail, ProjectOpenState } from '../../../../shared/novel/index.ts'
import { chaptersInOrder, quillVane, type Read, settleEditors, useRead } from '../../../shell/index.ts'
import { lastLinesOf } from './last-lines.ts'
import { type ResumeTarget, resumeIn } from './resume.ts'

export interface Resume {
  target: ResumeTarget
  chapterOrder: number
  volumeTitle: string | undefined
  lastLines: string[]
}

/** Where the author stopped in a novel; null for one without chapters. */
export function useResume(projectId: string): Read<Resume | null> {
  return useRead(`resume:${projectId}`, () => readResume(projectId), {
    shows: ['outline', 'prose'],
    projectId,
  })
}

async function readResume(projectId: string): Promise<Resume | null> {
  await settleEditors()
  const [openState, volumes] = await Promise.all([
    quillVane.getProjectOpenState(projectId),
    quillVane.listOutlineNodes(projectId),
  ])
  const chapter = await findChapter(projectId, openState)
  if (!chapter) return null
  const target = resumeIn(chapter, openState)
  return {
    target,
    chapterOrder: chapter.orderIndex,
    volumeTitle: volumes.find(({ id }) => id === chapter.volumeId)?.title,
    lastLines: lastLinesOf(chapter.content, target.paragraphIndex),
  }
}

/**
 * The chapter that was open last. One that is gone gives way to the one that was written in last, and a novel of which no
 * chapter was opened yet begins with the first that has no text.
 */
async function findChapter(
  projectId: string,
  openState: ProjectOpenState | null,
): Promise<ChapterDetail | null> {
  const lastId = openState?.lastOpenChapterId
  const last = lastId ? await quillVane.getChapter({ id: lastId }) : null
  if (last?.projectId === projectId) return last
  const contents = lastId ? undefined : await quillVane.getNovelContents({ projectId })
  const unwritten = contents && chaptersInOrder(contents).find(({ wordCount }) => !wordCount)
  const next = unwritten ?? (await quillVane.listLatestChapters({ projectId, limit: 1 }))[0]
  return next ? quillVane.getChapter({ id: next.id }) : null
}
