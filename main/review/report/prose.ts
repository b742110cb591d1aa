/*
 * Loads a chapter's row with the language and platform of its novel, and then its live text from
 * the document service. The row is read within one database read, and the text is awaited only
 * after that read has ended.
 */
import type { ProjectLanguage, SubmissionPlatform } from '../../../shared/novel/index.ts'
import { refusal } from '../../ipc/index.ts'
import { readProjectLintRow, requireChapterDocumentService } from '../../novel/index.ts'
import { type LocalDatabase, statement } from '../../runtime/index.ts'

export interface ReportedChapter {
  chapterId: string
  projectId: string
  title: string
  orderIndex: number
  language: ProjectLanguage
  platform: SubmissionPlatform | null
  /** As its author sees it now. */
  text: string
}

export async function readChapterProse(database: LocalDatabase, chapterId: string): Promise<ReportedChapter> {
  const found = database.read((db) => {
    const row = statement(
      db,
      `SELECT project_id AS projectId, title, order_index AS orderIndex
       FROM chapters WHERE id = ? AND deleted_at IS NULL`,
    ).get(chapterId) as Pick<ReportedChapter, 'projectId' | 'title' | 'orderIndex'> | undefined
    // A missing chapter and a missing novel both leave a value that is not truthy, and so end in
    // the same refusal below.
    const novel = row && readProjectLintRow(db, row.projectId)
    return novel && { ...row, language: novel.language, platform: novel.submissionPlatform }
  })
  if (!found) throw refusal('gone', 'The chapter does not exist.')
  // Asked for only once the chapter is known to exist, so a deleted one is refused before the
  // service hears of it.
  const { plainText } = await requireChapterDocumentService().getLiveBody(chapterId)
  return { chapterId, ...found, text: plainText }
}
