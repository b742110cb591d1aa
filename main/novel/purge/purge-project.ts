import {
  allowEmptyShelf,
  type Connection,
  type Env,
  type LocalDatabase,
  localDataPaths,
  noteChange,
  systemEnv,
} from '../../runtime/index.ts'
import { enqueueProjectDeletion, forgetProjectOperations } from '../../sync/outbox/index.ts'
import { planPointerReclamation, reclaimLocalMediaIfUnreferenced } from '../covers/index.ts'
import { getChapterDurability, signalChapterTombstone } from '../documents/index.ts'
import { requireProjectId } from '../given-values.ts'
import { novelPorts } from '../ports.ts'
import { preserveSharedProjectAssets } from './shared-assets.ts'

interface ProjectState {
  /** Null while the novel is on the shelf. */
  deletedAt: number | null
  version: number
}

/**
 * Deletes a novel in the recycle bin for good, with everything that belongs to it alone. Answers false when it is no
 * longer there, or came back or changed while its conversations were being ended.
 */
export async function purgeProject(
  database: LocalDatabase,
  givenId: string,
  env: Env = systemEnv,
): Promise<{ purged: boolean }> {
  const projectId = requireProjectId(givenId)
  const recycled = database.read((connection) => readProject(connection, projectId))
  if (!recycled) return { purged: false }
  if (recycled.deletedAt === null) {
    throw new Error('Refusing to purge a live project; move it to the recycle bin first.')
  }
  // From here on nothing that the assistant still does in this novel can be written.
  await endConversations(database, projectId)
  const pictures = await database.writeTransaction((connection) => {
    const current = readProject(connection, projectId)
    if (current?.deletedAt !== recycled.deletedAt || current.version !== recycled.version) return undefined
    return deleteEverything(connection, projectId, recycled.version, env)
  })
  if (!pictures) return { purged: false }
  await novelPorts.forgetAttachments(database)
  for (const url of pictures) await reclaimLocalMediaIfUnreferenced(database, url)
  await getChapterDurability(database, localDataPaths().accountDataRoot).forgetProject(projectId)
  return { purged: true }
}

function readProject(connection: Connection, projectId: string): ProjectState | undefined {
  return connection
    .prepare('SELECT deleted_at AS deletedAt, version FROM projects WHERE id = ?')
    .get(projectId) as ProjectState | undefined
}

async function endConversations(database: LocalDatabase, projectId: string): Promise<void> {
  const roots = database.read((connection) => novelPorts.listProjectSessionRoots(connection, projectId))
  for (const root of roots) {
    await novelPorts.revokeAndDrainSessionTree(database, root)
  }
}

/** Answers the addresses of the pictures that nothing shows any more. */
function deleteEverything(connection: Connection, projectId: string, version: number, env: Env): string[] {
  allowEmptyShelf(connection)
  novelPorts.deleteRevokedProjectSessions(connection, projectId)
  enqueueProjectDeletion(connection, { projectId, expectedVersion: version }, env)
  // Before the pictures are counted: an asset that another novel uses takes its own along.
  preserveSharedProjectAssets(connection, projectId, env)
  const { localPointers } = planPointerReclamation(
    connection,
    listCoverPointers(connection, projectId),
    projectId,
  )
  forgetProjectOperations(connection, projectId)
  novelPorts.purgePitchBriefsForProject(connection, projectId)
  // Another window may still show one of the chapters.
  const chapters = connection.prepare('SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NULL')
  for (const chapterId of chapters.pluck().all(projectId) as string[]) {
    signalChapterTombstone({ chapterId, projectId })
  }
  connection.prepare('DELETE FROM projects WHERE id = ?').run(projectId)
  // Its chapters leave the trash with it, and its assets the library of all novels.
  for (const kind of ['novels', 'outline', 'assets'] as const) noteChange(connection, projectId, kind)
  return localPointers
}

function listCoverPointers(connection: Connection, projectId: string): string[] {
  return connection
    .prepare(
      `SELECT cover_url FROM projects WHERE id = @projectId AND cover_url <> ''
       UNION SELECT cover_image FROM assets WHERE project_id = @projectId AND cover_image <> ''`,
    )
    .pluck()
    .all({ projectId }) as string[]
}
