import { quillVane, useRead } from '../../../../shell/index.ts'

/** The copies carry their texts, so they are asked for only by whoever shows them. */
export const useChapterRevisions = (chapterId: string) =>
  useRead(`revisions:${chapterId}`, () => quillVane.listChapterRevisions({ chapterId }))
