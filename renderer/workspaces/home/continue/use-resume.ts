import { quillVane, type Read, settleEditors, useRead } from '../../../shell/index.ts'
import { lastLinesOf } from './last-lines.ts'
import { type ResumeTarget, resolveHomeResume } from './resume.ts'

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
  const [openState, chapters, volumes] = await Promise.all([
    quillVane.getProjectOpenState(projectId),
    quillVane.listChapters({ projectId }),
    quillVane.listOutlineNodes(projectId),
  ])
  const target = resolveHomeResume(chapters, openState)
  const chapter = target && (await quillVane.getChapter({ id: target.chapterId }))
  if (!chapter) return null
  return {
    target,
    chapterOrder: chapter.orderIndex,
    volumeTitle: volumes.find(({ id }) => id === chapter.volumeId)?.title,
    lastLines: lastLinesOf(chapter.content, target.paragraphIndex),
  }
}
