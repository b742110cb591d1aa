import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { quillVane, type Read, useRead } from '../../../shell/index.ts'
import { lastLinesOf } from './last-lines.ts'
import { type ResumeTarget, resolveHomeResume } from './resume.ts'

export interface Resume {
  target: ResumeTarget
  chapterOrder: number
  volumeTitle: string | undefined
  lastLines: string[]
  stoppedAt: number
}

/** Where the author stopped in a novel; null for one without chapters. */
export function useResume(project: ProjectRecord, latestChapterId: string | null): Read<Resume | null> {
  const { id, stats } = project
  return useRead(`resume:${id}:${latestChapterId}:${stats.lastUpdatedAt}`, () =>
    readResume(project, latestChapterId),
  )
}

async function readResume(project: ProjectRecord, latestChapterId: string | null): Promise<Resume | null> {
  const openState = await quillVane.getProjectOpenState(project.id)
  const [remembered, latest, volumes] = await Promise.all([
    readChapter(openState?.lastOpenChapterId),
    readChapter(latestChapterId),
    quillVane.listOutlineNodes(project.id),
  ])
  const chapters = [remembered, latest].filter((chapter) => chapter !== null)
  const target = resolveHomeResume(chapters, openState)
  const chapter = chapters.find(({ id }) => id === target?.chapterId)
  if (!target || !chapter) return null
  return {
    target,
    chapterOrder: chapter.orderIndex,
    volumeTitle: volumes.find(({ id }) => id === chapter.volumeId)?.title,
    lastLines: lastLinesOf(chapter.content, target.paragraphIndex),
    stoppedAt:
      (target.paragraphIndex !== null && openState?.lastCursorPosition?.updatedAt) ||
      project.stats.lastUpdatedAt,
  }
}

const readChapter = async (id: string | null | undefined) => (id ? await quillVane.getChapter({ id }) : null)
