import type { ChapterDetail, ProjectOpenState } from '../../../../shared/novel/index.ts'
import {
  chaptersInOrder,
  findChapterWrittenLast,
  quillVane,
  type Read,
  settleEditors,
  useRead,
} from '../../../shell/index.ts'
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
 * The chapter that was open last. Where none is known, or it is gone, it is the one that was written in last, and a novel
 * without a word begins with its first.
 */
async function findChapter(
  projectId: string,
  openState: ProjectOpenState | null,
): Promise<ChapterDetail | null> {
  const lastId = openState?.lastOpenChapterId
  const last = lastId ? await quillVane.getChapter({ id: lastId }) : null
  if (last?.projectId === projectId) return last
  const written = await findChapterWrittenLast(projectId)
  const next = written ?? chaptersInOrder(await quillVane.getNovelContents({ projectId }))[0]?.id
  return next ? quillVane.getChapter({ id: next }) : null
}
