import { createChapter, createProject, hashChapterContent } from '../../main/novel/index.ts'
import type { Connection } from '../../main/runtime/index.ts'
import { createPlotline } from '../../main/story/index.ts'

export const CHAPTERS = 1000
const PLOTLINES = 20
const TEXT = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'.repeat(125)

/** A thousand chapters of 3,000 words, and how records of the ledger get into them by the thousand. */
export function beginLongNovel(connection: Connection) {
  const { id: projectId } = createProject(connection, { title: '潮' })
  const chapterIds = Array.from({ length: CHAPTERS }, () => createChapter(connection, { projectId }).id)
  connection
    .prepare('UPDATE chapters SET plain_text = ?, text_hash = ?, word_count = 3000')
    .run(TEXT, hashChapterContent(TEXT))
  const plotlineIds = Array.from(
    { length: PLOTLINES },
    (_, index) => createPlotline(connection, { projectId, name: `线 ${index}` }).id,
  )
  const insert = (table: string, columns: string) =>
    connection.prepare(
      `INSERT INTO ${table} (${columns}, created_at, updated_at) VALUES (${columns.replace(/\w+/g, '?')}, 0, 0)`,
    )
  return {
    projectId,
    chapterIds,
    plotlineIds,
    text: TEXT,
    insert,
    asset: insert('assets', 'id, project_id, type, name'),
    detail: insert('asset_event_details', 'asset_id, summary, source_chapter_id'),
    state: insert('asset_state_deltas', 'id, project_id, asset_id, facet, action, value, source_chapter_id'),
    claim: insert('story_claims', 'id, project_id, claim_text, normalized_text'),
    stance: insert(
      'claim_stance_changes',
      'id, project_id, character_asset_id, claim_id, stance, source_chapter_id',
    ),
    aware: insert(
      'event_awareness_changes',
      'id, project_id, character_asset_id, event_asset_id, awareness, source_chapter_id',
    ),
  }
}
