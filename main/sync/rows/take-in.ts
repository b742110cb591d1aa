import {
  captureChapterRecovery,
  copyIdOf,
  forgetCloudTexts,
  hasChapterRecovery,
  novelPorts,
  purgeChapterYjsLocal,
  retractChapterOwnedGraph,
  reviveChapter,
  reviveVolume,
  signalChapterTombstone,
} from '../../novel/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import { projectUserSkillContent } from '../../skills/index.ts'
import {
  computeSyncContentHash,
  enqueueChapterDeletion,
  type EntityPayload,
  type EntityTable,
  findNewestOperation,
  followDeletion,
  findPurgeStage,
  forgetCloudDeletion,
  forgetEntityOperations,
  forgetKnownCopy,
  forgetKnownRowsOf,
  getVaultOwner,
  keyConditionOf,
  keyValuesOf,
  type KnownCopy,
  readFeedAnew,
  readKnownCopy,
  recordEntityConfirmation,
  recordEntityRestore,
  recordEntityUpdate,
  recordRaisedVersion,
  reviveTakenAlong,
  type TakenAlong,
} from '../outbox/index.ts'
import { askForCheck } from '../runs/daily-check.ts'
import { askAnew, closeConflicts, findConflict, openConflict } from './conflicts.ts'
import { keepOwnFacts } from './keep-unsent.ts'
import { firstOperationOf, queueWholeRow, readRowToSend } from './queue-row.ts'
import { keepForRecovery } from './recovery.ts'
import { followWords, hasSameWords, hasWordsOf, joinRows, sentWordsOf, wordsDigest } from './words.ts'
import { type RemoteRow, writeJoinedRow, writeRow } from './write-row.ts'

export interface Receiver {
  owner: string
  deviceId: string
  generation: number
  takesNothingAway?: boolean
  env: Env
}

/**
 * Takes in one row of the cloud, in the caller's transaction, and answers whether anything has changed here. The higher
 * version wins, and so does a deletion, unless the author has taken the row out of the bin since. Words of the author's
 * that nobody else has seen are kept.
 */
export function takeInRow(connection: Connection, theirs: RemoteRow, receiver: Receiver): boolean {
  const { entityType: table, localId } = theirs
  const { owner, generation, env } = receiver
  const known = readKnownCopy(connection, owner, table, localId)
  // It has come before, or something newer has.
  if (theirs.version <= known.confirmedVersion) {
    // Unless the cloud has lost that, and has the row again from somebody with an older version.
    const isAnother = theirs.deleted !== known.isDeleted || theirs.version < known.confirmedVersion
    if (isAnother && !known.isDeleted) askForCheck(connection, owner, 'metadata')
    if (isAnother && known.isDeleted) {
      // No check looks at what is deleted. The row may also have waited here for long, so the feed says what holds.
      forgetKnownCopy(connection, owner, table, localId)
      readFeedAnew(connection)
    }
    return false
  }
  const mine = readRowToSend(connection, table, localId)
  if (!mine && isGoneHere(connection, theirs)) return false
  // Nor what is in the trash.
  if (receiver.takesNothingAway && theirs.deleted && mine) return false

  const words = wordsDigest(table, theirs.payload)
  recordEntityConfirmation(connection, owner, { ...theirs, words }, generation)
  if (!mine) {
    // Also a deleted one: others may hang on it.
    writeRow(connection, theirs, true, env)
    // A whole novel may come back in which chapters were deleted before it went.
    if (!theirs.deleted) callOffDeletion(connection, theirs, env, { isNew: true })
    return true
  }
  const version = mine.version as number
  // Deletions have no hash by which to tell one's own.
  const isOwn =
    !theirs.deleted && theirs.version === known.attemptedVersion && theirs.contentHash === known.attemptedHash
  // What this device has sent stands here already, or something newer. In a copied folder it may not.
  if (isOwn && theirs.version <= version) return false

  const queued = findNewestOperation(connection, table, localId)
  // A chapter that goes takes along what was still owed of its facts: plain changes, which go over no deletion.
  const dropped = version > known.confirmedVersion ? 'update' : undefined
  // Whatever a dataset has never heard of is unsent, even while nothing is queued of it.
  const unsent = known.confirmedVersion === 0 ? firstOperationOf(mine) : (queued ?? dropped)
  if (theirs.permanentlyDeleted) {
    if (unsent === 'restore') bringNovelBack(connection, theirs, receiver)
    else {
      const isUnseen = unsent && mine.deleted_at === null && !hasWordsOf(table, mine, known.confirmedWords)
      if (isUnseen) keepForRecovery(connection, { owner, table, localId, payload: mine }, env)
      letNovelGo(connection, theirs, env)
    }
    return true
  }
  // Somebody has only moved it, or numbered it anew since another one before it went.
  const isUnwritten = queued === 'delete' && hasWordsOf(table, theirs.payload, known.confirmedWords)
  const isDeletedHere = queued === 'delete' || mine.deleted_at !== null
  if (!theirs.deleted && isDeletedHere && (isUnwritten || passToCopy(connection, theirs, known, receiver))) {
    // A text that has come to the cloud since goes from there, too, once the copy has it.
    if (table === 'chapters' && !queued) {
      const chapter = { chapterId: localId, projectId: mine.project_id as string }
      enqueueChapterDeletion(connection, chapter, env)
    }
    goOver(connection, theirs, 'delete', env)
    return false
  }
  if (mine.deleted_at === null && !theirs.deleted) {
    const versions = { mine, theirs, known }
    if (known.confirmedVersion > 0 && keepAsking(connection, versions, receiver)) return true
    const isJoined = theirs.version === version || (queued && known.confirmedWords !== null)
    if (unsent && isJoined && !isSameRow(mine, theirs)) {
      joinLivingRows(connection, versions, receiver)
      return true
    }
  }
  const isWritten = theirs.version === version && !theirs.deleted && mine.deleted_at !== null
  const wins = theirs.version > version || isWritten || (theirs.deleted && unsent !== 'restore')
  const loser = wins ? mine : theirs.payload
  // A deleted row says what both had, unless it was rewritten just before: nobody else has those words. Where nobody knows what
  // both had, one that was deleted elsewhere is taken for unchanged.
  const isLoserDeleted = wins ? mine.deleted_at !== null : theirs.deleted
  const isSeen =
    hasSameWords(table, mine, theirs.payload) ||
    (isLoserDeleted &&
      ((!wins && known.confirmedWords === null) || hasWordsOf(table, loser, known.confirmedWords)))
  if (unsent && !isSeen) keepForRecovery(connection, { owner, table, localId, payload: loser }, env)
  if (!wins) {
    // A plain change does not go over a deletion.
    if (theirs.deleted) goOver(connection, theirs, 'restore', env)
    else if (!queued && unsent)
      queueWholeRow(
        connection,
        { entityTable: table, entityId: localId, payload: mine, deviceId: receiver.deviceId },
        env,
      )
    // What was skipped for want of this row can go now.
    statement(
      connection,
      'UPDATE sync_operations SET next_attempt_at = 0 WHERE entity_table = ? AND entity_id = ?',
    ).run(table, localId)
    return false
  }
  replaceRow(connection, theirs, mine, env)
  return true
}

interface BothVersions {
  mine: EntityPayload
  theirs: RemoteRow
  known: KnownCopy
}

/**
 * Each text stands as whoever changed it has it. Where both have written, the later version holds, and its author decides between
 * two of the same.
 */
function joinLivingRows(
  connection: Connection,
  { mine, theirs, known }: BothVersions,
  { owner, env }: Receiver,
): void {
  const { entityType: table, localId, payload } = theirs
  const version = mine.version as number
  const { row: joined, contested } = joinRows(table, { mine, theirs: payload, before: known.confirmedWords })
  const isTheirs = theirs.version > version
  const withTheirs = { ...joined, ...sentWordsOf(table, payload, contested) }
  const row = isTheirs ? withTheirs : joined
  const isQuestion = contested.length > 0 && theirs.version === version
  // What was sent last may have arrived unheard. Then whoever says the earlier words has put them back.
  const sentVersion = known.attemptedVersion ?? 0
  const isUnheard = sentVersion > known.confirmedVersion && theirs.version > sentVersion
  const isMineReplaced = contested.length > 0 ? isTheirs : hasWordsOf(table, mine, known.confirmedWords)
  if (isUnheard || (contested.length > 0 && !isQuestion))
    keepForRecovery(connection, { owner, table, localId, payload: isMineReplaced ? mine : payload }, env)
  writeJoinedRow(
    connection,
    { entityType: table, localId, payload: row, version: Math.max(version, theirs.version) },
    env,
  )
  const sent = isQuestion ? withTheirs : row
  const isNews = computeSyncContentHash(table, sent) !== computeSyncContentHash(table, payload)
  if (isNews || version > theirs.version) recordEntityUpdate(connection, table, localId, env)
  else forgetEntityOperations(connection, table, localId)
  if (isQuestion) openConflict(connection, { owner, table, localId, mine: row, theirs: withTheirs }, env)
}

/**
 * As long as the author has yet to decide between two texts, no newer version of the row does it for them. Whatever else has
 * changed comes in. Answers whether there is such a question.
 */
function keepAsking(
  connection: Connection,
  { mine, theirs, known }: BothVersions,
  { owner, env }: Receiver,
): boolean {
  const { entityType: table, localId, payload } = theirs
  const conflict = findConflict(connection, table, localId)
  if (!conflict) return false
  const isOwed = findNewestOperation(connection, table, localId) !== undefined
  const isNewer = theirs.version > (mine.version as number)
  const words = followWords(table, mine, { before: conflict.theirs, after: payload })
  const row = { ...(isOwed && !isNewer ? mine : payload), ...sentWordsOf(table, words) }
  const version = Math.max(mine.version as number, theirs.version)
  writeJoinedRow(connection, { entityType: table, localId, payload: row, version }, env)
  if (isOwed) recordEntityUpdate(connection, table, localId, env)
  askAnew(connection, { owner, table, localId, mine: row, theirs: payload }, env)
  // Whoever wrote over the cloud's words had seen them, unless this computer did, and never heard that they had arrived.
  const mayBeOwn =
    (known.attemptedVersion ?? 0) > known.confirmedVersion ||
    !hasWordsOf(table, conflict.theirs, known.confirmedWords)
  if (mayBeOwn && !hasSameWords(table, payload, conflict.theirs))
    keepForRecovery(connection, { owner, table, localId, payload: conflict.theirs }, env)
  return true
}

/**
 * What was deleted here may be out of the trash again, as a copy. It is there once, then, and the copy gets what others have written
 * meanwhile. Answers whether there is one.
 */
function passToCopy(
  connection: Connection,
  { entityType: table, localId, payload }: RemoteRow,
  { confirmedWords }: KnownCopy,
  { owner, env }: Receiver,
): boolean {
  if (table !== 'chapters' && table !== 'outline_nodes') return false
  const copyId = copyIdOf(connection, table, localId)
  const mine = readRowToSend(connection, table, copyId)
  if (!mine) return false
  const theirs = { ...mine, ...sentWordsOf(table, payload) }
  const { row, contested } = joinRows(table, { mine, theirs, before: confirmedWords })
  if (contested.length > 0) keepForRecovery(connection, { owner, table, localId, payload }, env)
  if (hasSameWords(table, mine, row)) return true
  const version = mine.version as number
  writeJoinedRow(connection, { entityType: table, localId: copyId, payload: row, version }, env)
  recordEntityUpdate(connection, table, copyId, env)
  return true
}

/** Sends what stands here as the next version of the row, whatever the cloud has of it. */
function goOver(
  connection: Connection,
  { entityType: table, localId, version }: RemoteRow,
  operation: 'delete' | 'restore',
  env: Env,
): void {
  statement(
    connection,
    `UPDATE ${table} SET version = max(version, ?) + 1 WHERE ${keyConditionOf(table)}`,
  ).run(version, ...keyValuesOf(table, localId))
  recordRaisedVersion(connection, table, localId, operation, env)
}

/** Puts the cloud's row in the place of the one here, whatever is still owed of that one. */
export function replaceRow(connection: Connection, theirs: RemoteRow, mine: EntityPayload, env: Env): void {
  const { entityType: table, localId } = theirs
  const isChapterGoing = table === 'chapters' && theirs.deleted && mine.deleted_at === null
  if (isChapterGoing && !captureChapterRecovery(connection, localId, 'remote-delete', env))
    keepOwnFacts(connection, localId, env)
  writeRow(connection, theirs, false, env)
  if (!theirs.deleted && mine.deleted_at !== null) {
    callOffDeletion(connection, theirs, env)
    takeBackTakenAlong(connection, theirs, mine, env)
  }
  if (table === 'projects') {
    markGone(connection, localId, false)
    followNovel(connection, theirs, mine, env)
  }
  forgetEntityOperations(connection, table, localId)
  closeConflicts(connection, table, localId, env)
  if (isChapterGoing) removeChapterBody(connection, localId, mine.project_id as string, env)
}

/** Two computers have deleted the novel: what went along here bears their time from now on, or it would not come back with it. */
function followNovel(
  connection: Connection,
  { localId: id, payload: { deleted_at: newTime }, deleted }: RemoteRow,
  { deleted_at: deletedAt }: EntityPayload,
  env: Env,
): void {
  if (deleted && typeof deletedAt === 'number' && typeof newTime === 'number' && newTime !== deletedAt)
    followDeletion(connection, { table: 'projects', id, deletedAt }, newTime, env)
}

/**
 * What was deleted here lives on elsewhere. Its copy in the trash goes, or the next deletion would keep none of what is written
 * from now on.
 */
function callOffDeletion(
  connection: Connection,
  { entityType: table, localId, payload }: RemoteRow,
  env: Env,
  { isNew = false } = {},
): void {
  if (table === 'outline_nodes') reviveVolume(connection, localId)
  if (table !== 'chapters') return
  forgetCloudDeletion(connection, 'chapter', localId)
  // A first sync brings thousands of which nothing was ever here.
  if (isNew && !hasChapterRecovery(connection, localId)) return
  const chapter = { chapterId: localId, projectId: payload.project_id as string }
  reviveChapter(connection, chapter, env)
  signalChapterTombstone({ ...chapter, isRevived: true })
}

/**
 * What this computer deleted together with the row is wanted, too. What another one did, that one takes back. The cloud may have
 * heard of it if it was sent, or is on its way with the row's own deletion, which then met another row of its version.
 */
function takeBackTakenAlong(
  connection: Connection,
  { entityType: table, localId: id, version }: RemoteRow,
  mine: EntityPayload,
  env: Env,
): void {
  const owner = getVaultOwner(connection) ?? ''
  const isOnItsWay = version === mine.version
  const operationFor = ({ table, id, row }: TakenAlong) => {
    const known = readKnownCopy(connection, owner, table, id)
    // Somebody has changed it, too: its own deletion loses in turn, and brings what they wrote.
    if (!known.isDeleted && known.confirmedVersion === row.version) return undefined
    const wasSent = known.attemptedVersion === row.version
    const isOwn = wasSent || findNewestOperation(connection, table, id) === 'delete'
    // Where the cloud has forgotten the deletion, nobody knows any more whose it was.
    const isForgotten = known.confirmedVersion === 0
    if (known.isDeleted && !isOwn && !isForgotten) return undefined
    return isOnItsWay || wasSent || known.isDeleted ? 'restore' : 'update'
  }
  const revived = reviveTakenAlong(
    connection,
    { table, id, deletedAt: mine.deleted_at as number },
    operationFor,
    env,
  )
  if (table === 'user_skill_contents') projectUserSkillContent(connection, table, id)
  const of = (wanted: EntityTable) => revived.filter(({ table }) => table === wanted).map(({ row }) => row)
  const relationRefs = of('asset_relation_changes').map((row) => row.relation_ref as string)
  // Nothing holds of an asset that is deleted, also where its states were not.
  const ofAsset = statement(
    connection,
    'SELECT project_id, asset_id, facet FROM asset_state_deltas WHERE asset_id = ?',
  )
  const assets = [{ table, id }, ...revived].filter(({ table }) => table === 'assets')
  const held = assets.flatMap(({ id }) => ofAsset.all(id) as EntityPayload[])
  const states = [...of('asset_state_deltas'), ...held].map((row) => ({
    assetId: row.asset_id as string,
    facet: row.facet as string,
  }))
  for (const projectId of new Set([...revived.map(({ row }) => row), ...held].map((row) => row.project_id)))
    if (typeof projectId === 'string')
      novelPorts.rebuildStoryProjections(connection, projectId, { relationRefs, states })
}

function removeChapterBody(connection: Connection, chapterId: string, projectId: string, env: Env): void {
  retractChapterOwnedGraph(connection, chapterId, env)
  purgeChapterYjsLocal(connection, chapterId)
  statement(connection, 'DELETE FROM chapter_revisions WHERE chapter_id = ?').run(chapterId)
  signalChapterTombstone({ chapterId, projectId })
}

const isSameRow = (mine: EntityPayload, theirs: RemoteRow) =>
  mine.version === theirs.version &&
  (mine.deleted_at !== null) === theirs.deleted &&
  (theirs.deleted || computeSyncContentHash(theirs.entityType, mine) === theirs.contentHash)

/** Whether the row is of a novel that was deleted for good here, and does not live on elsewhere. */
function isGoneHere(connection: Connection, theirs: RemoteRow): boolean {
  if (theirs.permanentlyDeleted) return true
  const { entityType, localId, payload } = theirs
  const projectId = entityType === 'projects' ? localId : payload.project_id
  const stage = typeof projectId === 'string' ? findPurgeStage(connection, projectId) : undefined
  if (stage === undefined) return false
  if (entityType !== 'projects' || stage !== 'complete') return true
  // Somebody has brought it back since, if only to their trash. What came before this row was passed over.
  forgetCloudDeletion(connection, 'project', localId)
  readFeedAnew(connection)
  return false
}

/** The novel was deleted for good elsewhere. Its rows go once the pull is complete: it may have left something to others. */
export function letNovelGo(connection: Connection, { localId, version }: RemoteRow, env: Env): void {
  connection
    .prepare('UPDATE projects SET deleted_at = coalesce(deleted_at, ?), version = ? WHERE id = ?')
    .run(env.now(), version, localId)
  markGone(connection, localId, true)
  forgetEntityOperations(connection, 'projects', localId)
  closeConflicts(connection, 'projects', localId, env)
}

const markGone = (connection: Connection, projectId: string, isGone: boolean) =>
  statement(connection, 'UPDATE projects SET permanently_deleted = ? WHERE id = ?').run(
    Number(isGone),
    projectId,
  )

/** Its author has taken the novel out of the bin here, and the cloud has nothing of it any more: all of it goes there again. */
export function bringNovelBack(
  connection: Connection,
  theirs: RemoteRow,
  { owner, generation, env }: Receiver,
): void {
  const { localId, version } = theirs
  forgetKnownRowsOf(connection, localId)
  recordEntityConfirmation(connection, owner, theirs, generation)
  connection.prepare('DELETE FROM sync_backfill_state WHERE owner_user_id = ?').run(owner)
  const chapters = connection.prepare('SELECT id FROM chapters WHERE project_id = ?').pluck().all(localId)
  for (const id of chapters as string[]) forgetCloudTexts(connection, id)
  connection.prepare('UPDATE projects SET version = max(version, ?) WHERE id = ?').run(version, localId)
  recordEntityRestore(connection, 'projects', localId, env)
}
