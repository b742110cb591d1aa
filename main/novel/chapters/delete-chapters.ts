import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { enqueueChapterDeletion, recordRaisedVersion } from '../../sync/outbox/index.ts'
import { purgeChapterYjsLocal, signalChapterTombstone } from '../documents/index.ts'
import { novelPorts, type TouchedFacts } from '../ports.ts'
import { captureChapterRecovery, retractChapterOwnedGraph } from '../recovery/index.ts'
import { renumberChapters } from './numbering.ts'

interface DeletedChapter {
  id: string
  project_id: string
}

/**
 * Deletes chapters for good, save for the recovery packages taken first. Several chapters go in one call:
 * what remains of a novel is numbered anew once, however many left it.
 */
export function deleteChaptersInTransaction(
  connection: Connection,
  chapterIds: readonly string[],
  env: Env = systemEnv,
): { ok: true } {
  if (!connection.inTransaction) throw new Error('Chapter deletion requires an enclosing transaction.')
  const find = connection.prepare('SELECT id, project_id FROM chapters WHERE id = ? AND deleted_at IS NULL')
  const chapters = [...new Set(chapterIds.map((id) => id.trim()))]
    .map((id) => find.get(id) as DeletedChapter | undefined)
    .filter((chapter) => chapter !== undefined)

  // All packages before any change: one chapter's facts may pay off what another one promised.
  for (const { id } of chapters) captureChapterRecovery(connection, id, 'local-delete', env)
  const now = env.now()
  const touched = new Map<string, TouchedFacts>()
  for (const chapter of chapters) {
    const { relationRefs, states } = deleteChapter(connection, chapter, now, env)
    const known = touched.get(chapter.project_id) ?? { relationRefs: [], states: [] }
    known.relationRefs.push(...relationRefs)
    known.states.push(...states)
    touched.set(chapter.project_id, known)
  }
  for (const [projectId, facts] of touched) {
    renumberChapters(connection, projectId, env)
    novelPorts.rebuildStoryProjections(connection, projectId, facts)
  }
  return { ok: true }
}

function deleteChapter(
  connection: Connection,
  { id, project_id: projectId }: DeletedChapter,
  now: number,
  env: Env,
): TouchedFacts {
  const touched = retractChapterOwnedGraph(connection, id, env)
  connection
    .prepare('UPDATE chapters SET deleted_at = @now, updated_at = @now, version = version + 1 WHERE id = @id')
    .run({ id, now })
  enqueueChapterDeletion(connection, { chapterId: id, projectId }, env)
  purgeChapterYjsLocal(connection, id)
  connection.prepare('DELETE FROM chapter_revisions WHERE chapter_id = ?').run(id)
  recordRaisedVersion(connection, 'chapters', id, 'delete', env)
  // Editors that still show the chapter close once this write is over: what is typed there has no home.
  signalChapterTombstone({ chapterId: id, projectId })
  return touched
}
