import type { ExportOptions, ProjectLanguage } from '../../../shared/novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { latestFirst, NO_TEXT, placeOf } from '../chapters/index.ts'
import { toProjectLanguage } from '../projects/project-row.ts'

/** Not the overview, which tells the ending. */
export interface ExportedProject {
  title: string
  language: ProjectLanguage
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

const chosen = (chapters: string) => `${chapters}.project_id = @projectId AND ${chapters}.deleted_at IS NULL
  AND (@chapterIds IS NULL OR ${chapters}.id IN (SELECT value FROM json_each(@chapterIds)))`

/**
 * Whether a chapter stands before the last that is written, or is that one; null while none is. What is called "Wren dies"
 * behind it is only planned, and no reader should see it.
 */
const IS_TOLD = `(${placeOf('chapters')}) <= (
  SELECT ${placeOf('written')} FROM chapters AS written
  WHERE ${chosen('written')} AND written.text_hash <> '${NO_TEXT}'
  ORDER BY ${latestFirst('written')} LIMIT 1
)`

const selectionOf = (projectId: string, chapterIds: Selection) => ({
  projectId,
  chapterIds: chapterIds?.length ? JSON.stringify(chapterIds) : null,
})

function findProject(connection: Connection, projectId: string): ExportedProject | undefined {
  const project = connection
    .prepare(
      "SELECT coalesce(title, '') AS title, language FROM projects WHERE id = ? AND deleted_at IS NULL",
    )
    .get(projectId) as { title: string; language: string | null } | undefined
  return project && { ...project, language: toProjectLanguage(project.language) }
}

/**
 * What an export reads, in the order of the novel; undefined when there is no such novel. While nothing is written a preview
 * shows how it would begin.
 */
export function readExportSource(
  connection: Connection,
  projectId: string,
  { chapterIds, limit = -1 }: { chapterIds?: Selection; limit?: number } = {},
): ExportSource | undefined {
  const project = findProject(connection, projectId)
  if (!project) return undefined
  const chapters = connection
    .prepare(
      `SELECT id, title, content, plain_text AS plainText, order_index AS orderIndex, author_note AS authorNote
       FROM chapters WHERE ${chosen('chapters')} AND coalesce(${IS_TOLD}, TRUE)
       ORDER BY ${placeOf('chapters')} LIMIT @limit`,
    )
    .all({ ...selectionOf(projectId, chapterIds), limit }) as ExportedChapter[]
  return { project, chapters }
}

export interface TxtExportPlan extends ExportedProject {
  /** 0 when nothing is written yet. */
  chapterCount: number
}

/** Says how much there is to export, without reading it. */
export function readTxtExportPlan(
  connection: Connection,
  projectId: string,
  chapterIds?: Selection,
): TxtExportPlan | undefined {
  const project = findProject(connection, projectId)
  const count = connection
    .prepare(`SELECT count(*) FROM chapters WHERE ${chosen('chapters')} AND ${IS_TOLD}`)
    .pluck()
  return project && { ...project, chapterCount: count.get(selectionOf(projectId, chapterIds)) as number }
}
