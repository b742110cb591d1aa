/*
 * Fills a database with a made-up novel of a fixed size. `beginLongNovel` makes the project, its
 * chapters and its plotlines and answers prepared inserts; `writeSettledNovel` runs these, chapter
 * by chapter, in one transaction. Ids and references are worked out from indexes, so the records
 * are the same each time.
 */
import { createChapter, createProject, hashChapterContent } from '../../main/novel/index.ts'
import { type Connection, runInTransaction } from '../../main/runtime/index.ts'
import { createPlotline } from '../../main/story/index.ts'

export const CHAPTERS = 1000
const PLOTLINES = 20
/**
 * 24 characters, 125 times: the 3,000 that `word_count` is set to below.
 */
const TEXT = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'.repeat(125)

/** A thousand chapters of 3,000 words, and how records of the ledger get into them by the thousand. */
export function beginLongNovel(connection: Connection) {
  const { id: projectId } = createProject(connection, { title: '潮' })
  const chapterIds = Array.from({ length: CHAPTERS }, () => createChapter(connection, { projectId }).id)
  // Without a WHERE this sets every chapter in the database, not only this novel's. Text and hash
  // come from the same constant and so agree.
  connection
    .prepare('UPDATE chapters SET plain_text = ?, text_hash = ?, word_count = 3000')
    .run(TEXT, hashChapterContent(TEXT))
  const plotlineIds = Array.from(
    { length: PLOTLINES },
    (_, index) => createPlotline(connection, { projectId, name: `线 ${index}` }).id,
  )
  // Turns each column name into a placeholder: `asset_id, summary, source_chapter_id` becomes `?,
  // ?, ?`, with two zeros for the times. Values have to be given in the order of the columns.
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

const CHARACTERS = 200
/** Of each chapter; together with its events and what its plotline does, 100 records. */
const [EVENTS, STATES, STANCES, AWARENESS] = [5, 44, 25, 25]

/** The same novel with 100,000 records, all of its chapters settled. Answers its id. */
export function writeSettledNovel(connection: Connection): string {
  return runInTransaction(connection, () => {
    const { projectId, chapterIds, plotlineIds, text, insert, ...records } = beginLongNovel(connection)
    const { asset, detail, state, claim, stance, aware } = records
    // The same hash that `text_hash` got, so each chapter counts as settled for the text it has.
    connection
      .prepare('UPDATE chapters SET continuity_content_hash = ?, continuity_synced_at = 1')
      .run(hashChapterContent(text))
    const effect = insert('plotline_effects', 'id, project_id, plotline_id, source_chapter_id, meaning')
    const people = Array.from({ length: CHARACTERS }, (_, index) => `p${index}`)
    for (const [index, id] of people.entries()) asset.run(id, projectId, 'character', `人物 ${index}`)
    for (const [chapter, chapterId] of chapterIds.entries()) {
      // Each chapter starts seven people further and wraps round: chapter 30 starts at 210 % 200,
      // person 10. No loop below asks for more than 44, so nobody comes twice within one.
      const one = (index: number) => people[(chapter * 7 + index) % CHARACTERS]
      for (let index = 0; index < EVENTS; index++) {
        asset.run(`e${chapter}-${index}`, projectId, 'event', `事件 ${chapter}-${index}`)
        detail.run(`e${chapter}-${index}`, '发生了一件事。', chapterId)
      }
      for (let index = 0; index < STATES; index++)
        state.run(
          `s${chapter}-${index}`,
          projectId,
          one(index),
          ['位置', '伤势'][index % 2],
          'set',
          '岸边',
          chapterId,
        )
      for (let index = 0; index < STANCES; index++) {
        // Serves as the normalized text too, which keeps the claims distinct. The claim is written
        // before the stance that refers to it.
        const id = `c${chapter}-${index}`
        claim.run(id, projectId, `命题 ${id}`, id)
        stance.run(`k${chapter}-${index}`, projectId, one(index), id, 'believes', chapterId)
      }
      // People learn of the events of the chapter before: in chapter 12, index 7 refers to
      // `e11-2`. Chapter 0 has none before it, so its loop doesn't run and it gets 25 records
      // fewer.
      const before = Math.max(0, chapter - 1)
      for (let index = 0; chapter && index < AWARENESS; index++)
        aware.run(
          `a${chapter}-${index}`,
          projectId,
          one(index),
          `e${before}-${index % EVENTS}`,
          'aware',
          chapterId,
        )
      // Chapters 3, 23 and 43 share a plotline, so each of the 20 gets 50 effects.
      effect.run(`f${chapter}`, projectId, plotlineIds[chapter % 20], chapterId, '又近了一步。')
    }
    return projectId
  })
}
