import {
  allowEmptyShelf,
  type Connection,
  type Env,
  type LocalDatabase,
  localDataPaths,
  noteChange,
  systemEnv,
  warnErrorMetadata,
  warnMetadata,
} from '../../runtime/index.ts'
import { enqueueProjectDeletion, forgetMediaUpload, forgetProjectRows } from '../../sync/outbox/index.ts'
import { planPointerReclamation, reclaimLocalMediaIfUnreferenced } from '../covers/index.ts'
import { getChapterDurability, signalChapterTombstone } from '../documents/index.ts'
import { requireProjectId } from '../given-values.ts'
import { novelPorts } from '../ports.ts'
import { preserveSharedProjectAssets } from './shared-assets.ts'
import {
  callOffPurge,
  conversationsNoted,
  countUnreadablePurges,
  forgetPurge,
  listUnfinishedPurges,
  notePurge,
  type UnfinishedPurge,
} from './unfinished-purges.ts'

interface ProjectState {
  /** Null while the novel is on the shelf. */
  deletedAt: number | null
  version: number
  /** It was deleted for good on another computer. */
  isGone: 0 | 1
}

interface PurgeOptions {
  /** Nobody has just agreed to it: what no other computer has is kept. */
  keepsUnsentWords?: boolean
}

/**
 * Deletes a novel in the recycle bin for good, with everything that belongs to it alone. Answers false when it is no
 * longer there, or came back or changed while its conversations were being ended. What a crash or a failure interrupts,
 * the next start finishes.
 */
export async function purgeProject(
  database: LocalDatabase,
  givenId: string,
  { keepsUnsentWords = false }: PurgeOptions = {},
  env: Env = systemEnv,
): Promise<{ purged: boolean }> {
  const projectId = requireProjectId(givenId)
  const recycled = database.read((connection) => readProject(connection, projectId))
  if (!recycled) return { purged: false }
  if (recycled.deletedAt === null) {
    throw new Error('Refusing to purge a live project; move it to the recycle bin first.')
  }
  const noted = {
    projectId,
    deletedAt: recycled.deletedAt,
    version: recycled.version,
    keepsUnsentWords: keepsUnsentWords || recycled.isGone === 1,
  }
  const conversations = await database.writeTransaction((connection) => {
    const ending = listConversations(connection, projectId)
    notePurge(connection, { ...noted, conversations: ending })
    return ending
  })
  // From here on nothing that the assistant still does in this novel can be written.
  await endConversations(database, projectId)
  const pictures = await database.writeTransaction((connection) => {
    if (!isAsNoted(connection, noted)) {
      // Whoever has brought it back has revived only those that had ended by then.
      novelPorts.reviveSessionTrees(connection, conversations)
      forgetPurge(connection, projectId)
      return undefined
    }
    const unshown = deleteEverything(connection, noted, env)
    notePurge(connection, { ...noted, pictures: unshown })
    return unshown
  })
  if (!pictures) return { purged: false }
  await removeFiles(database, projectId, pictures)
  return { purged: true }
}

/** Called at each start. One that cannot be finished now waits for the next, and the others go. */
export async function finishPurges(database: LocalDatabase): Promise<void> {
  const unreadable = database.read(countUnreadablePurges)
  if (unreadable > 0)
    warnMetadata('[recycle-bin] Unfinished deletions can not be read', { numbers: { unreadable } })
  for (const noted of database.read(listUnfinishedPurges)) {
    const { projectId } = noted
    await finishPurge(database, noted).catch((error: unknown) =>
      warnErrorMetadata('[recycle-bin] A deletion waits for the next start', error, { ids: { projectId } }),
    )
  }
}

async function finishPurge(database: LocalDatabase, noted: UnfinishedPurge): Promise<void> {
  const { projectId, pictures } = noted
  if (pictures) await removeFiles(database, projectId, pictures)
  else if (database.read((connection) => isAsNoted(connection, noted)))
    await purgeProject(database, projectId, noted)
  else await database.writeTransaction((connection) => callOffPurge(connection, projectId))
}

/** With those that an earlier attempt has ended already. */
const listConversations = (connection: Connection, projectId: string): string[] => [
  ...new Set([
    ...conversationsNoted(connection, projectId),
    ...novelPorts.listLivingSessionRoots(connection, projectId),
  ]),
]

function isAsNoted(connection: Connection, { projectId, deletedAt, version }: UnfinishedPurge): boolean {
  const current = readProject(connection, projectId)
  return current?.deletedAt === deletedAt && current.version === version
}

async function removeFiles(
  database: LocalDatabase,
  projectId: string,
  pictures: readonly string[],
): Promise<void> {
  await novelPorts.forgetAttachments(database)
  for (const url of pictures) await reclaimLocalMediaIfUnreferenced(database, url)
  await getChapterDurability(database, localDataPaths().accountDataRoot).forgetProject(projectId)
  await database.writeTransaction((connection) => forgetPurge(connection, projectId))
}

function readProject(connection: Connection, projectId: string): ProjectState | undefined {
  return connection
    .prepare(
      'SELECT deleted_at AS deletedAt, version, permanently_deleted AS isGone FROM projects WHERE id = ?',
    )
    .get(projectId) as ProjectState | undefined
}

async function endConversations(database: LocalDatabase, projectId: string): Promise<void> {
  const roots = database.read((connection) => novelPorts.listProjectSessionRoots(connection, projectId))
  for (const root of roots) {
    await novelPorts.revokeAndDrainSessionTree(database, root)
  }
}

/** Answers the addresses of the pictures that nothing shows any more. */
function deleteEverything(connection: Connection, noted: UnfinishedPurge, env: Env): string[] {
  const { projectId, keepsUnsentWords } = noted
  allowEmptyShelf(connection)
  novelPorts.deleteRevokedProjectSessions(connection, projectId)
  if (keepsUnsentWords) novelPorts.keepUnsentWords(connection, projectId)
  if (readProject(connection, projectId)?.isGone === 0) enqueueProjectDeletion(connection, projectId, env)
  // Before the pictures are counted: an asset that another novel uses takes its own along.
  preserveSharedProjectAssets(connection, projectId, env)
  const { localPointers, storageKeys } = planPointerReclamation(
    connection,
    listCoverPointers(connection, projectId),
    projectId,
  )
  for (const storageKey of storageKeys) forgetMediaUpload(connection, storageKey)
  forgetProjectRows(connection, projectId)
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
