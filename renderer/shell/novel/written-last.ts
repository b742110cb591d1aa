import { quillVane } from '../quill-vane.ts'

/** Where an author goes on whose last place isn't known here; undefined in a novel that nobody has written in. */
export async function findChapterWrittenLast(projectId: string): Promise<string | undefined> {
  const [latest] = await quillVane.listLatestChapters({ projectId, limit: 1 })
  return latest?.isWritten ? latest.id : undefined
}
