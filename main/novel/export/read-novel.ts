import type { ExportOptions } from '../../../shared/novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { placeOf } from '../chapters/index.ts'

export interface ExportedProject {
  title: string
  language: string
  description: string | null
}

export interface ExportedChapter {
  id: string
  title: string
  /** The editor's own JSON. */
  content: string | null
  plainText: string | null
  orderIndex: number
  authorNote: string | null
}

export interface ExportSource {
  project: ExportedProject
  chapters: ExportedChapter[]
}

type Selection = ExportOptions['chapterIds']

/** The chapters of a novel that an export takes: the chosen ones, or all. */
const SELECTED = `chapters.project_id = @projectId AND chapters.deleted_at IS NULL
  AND (@chapterIds IS NULL OR chapters.id IN (SELECT value FROM json_each(@chapterIds)))`

const selectionOf = (projectId: string, chapterIds: Selection) => ({
  projectId,
  chapterIds: chapterIds?.length ? JSON.stringify(chapterIds) : null,
})

/** What an export reads, in the order of the novel; undefined when there is no such novel. */
export function readExportSource(
  connection: Connection,
  projectId: string,
  { chapterIds, limit = -1 }: { chapterIds?: Selection; limit?: number } = {},
): ExportSource | undefined {
  const project = connection
    .prepare('SELECT title, language, description FROM projects WHERE id = ? AND deleted_at IS NULL')
    .get(projectId) as ExportedProject | undefined
  if (!project) return undefined
  const chapters = connection
    .prepare(
      `SELECT id, title, content, plain_text AS plainText, order_index AS orderIndex, author_note AS authorNote
       FROM chapters WHERE ${SELECTED} ORDER BY ${placeOf('chapters')} LIMIT @limit`,
    )
    .all({ ...selectionOf(projectId, chapterIds), limit }) as ExportedChapter[]
  return { project, chapters }
}

/** The only chapter that a preview shows. */
export function findFirstChapterId(
  connection: Connection,
  projectId: string,
  chapterIds?: Selection,
): string | undefined {
  return connection
    .prepare(`SELECT id FROM chapters WHERE ${SELECTED} ORDER BY ${placeOf('chapters')} LIMIT 1`)
    .pluck()
    .get(selectionOf(projectId, chapterIds)) as string | undefined
}

export interface TxtExportPlan {
  title: string
  chapterCount: number
  hasContent: boolean
}

/** Says whether there is anything to export, without reading it. */
export function readTxtExportPlan(
  connection: Connection,
  projectId: string,
  chapterIds?: Selection,
): TxtExportPlan | undefined {
  const project = connection
    .prepare('SELECT title FROM projects WHERE id = ? AND deleted_at IS NULL')
    .get(projectId) as { title: string | null } | undefined
  if (!project) return undefined
  const selection = selectionOf(projectId, chapterIds)
  const count = connection.prepare(`SELECT count(*) FROM chapters WHERE ${SELECTED}`).pluck()
  const hasText = connection
    .prepare(
      `SELECT EXISTS (SELECT 1 FROM chapters WHERE ${SELECTED} AND trim(coalesce(plain_text, '')) <> '')`,
    )
    .pluck()
  return {
    title: project.title ?? '',
    chapterCount: count.get(selection) as number,
    hasContent: hasText.get(selection) === 1,
  }
}
