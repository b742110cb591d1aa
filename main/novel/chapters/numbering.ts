import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { recordRaisedVersion } from '../../sync/outbox/index.ts'
import { novelPorts } from '../ports.ts'
import { reviveVolume } from '../recovery/volumes.ts'
import { placeOf } from './place.ts'

// A book is read volume by volume, and chapters without one come first. Their numbers say the same, so that the tree,
// exports and the story have one order: whoever adds, moves or deletes chapters or volumes numbers them anew.

/** The volumes of the novel `@projectId`, to be joined as `volumes`. */
export const VOLUMES = `(SELECT * FROM outline_nodes
  WHERE project_id = @projectId AND node_type = 'volume' AND deleted_at IS NULL) AS volumes`
export const VOLUME_ORDER = 'coalesce(volumes.order_index, 0), volumes.created_at, volumes.id'

/** `@newcomerId` is a chapter that goes before another one of its number. */
const NUMBERED = `
  SELECT chapters.id, row_number() OVER (
    ORDER BY volumes.id IS NOT NULL, ${VOLUME_ORDER}, chapters.order_index, chapters.id <> @newcomerId, ${placeOf('chapters')}
  ) AS number
  FROM chapters LEFT JOIN ${VOLUMES} ON volumes.id = chapters.volume_id
  WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL`

/**
 * The chapters of the novel count 1 to n again. Only those that move are written: the others have nothing new to tell the
 * cloud copy. None of them counts as changed by its author.
 */
export function renumberChapters(
  connection: Connection,
  projectId: string,
  env: Env,
  newcomerId: string | null = null,
): void {
  const moved = statement(
    connection,
    `UPDATE chapters SET order_index = numbered.number, version = version + 1 FROM (${NUMBERED}) AS numbered
     WHERE chapters.id = numbered.id AND chapters.order_index <> numbered.number RETURNING chapters.id`,
  )
    .pluck()
    .all({ projectId, newcomerId: newcomerId ?? '' }) as string[]
  for (const id of moved) recordRaisedVersion(connection, 'chapters', id, 'update', env)
}

/** For chapters that come in another order than before: what holds at the end of the book follows from it. */
export function reorderChapters(
  connection: Connection,
  projectId: string,
  env: Env,
  newcomerId: string | null = null,
): void {
  renumberChapters(connection, projectId, env, newcomerId)
  novelPorts.rebuildStoryProjections(connection, projectId)
}

/** Farther than any chapter stands from another one of its novel. */
const FAR = 1_000_000

/**
 * Somebody has added chapters to a volume that somebody else deleted. They go where it was: to the end of the volume before
 * it, else to the beginning of the first one. Where no other is left, theirs lives on. Answers whether there were any.
 */
function settleChaptersOfGoneVolumes(connection: Connection, projectId: string, env: Env): boolean {
  const volumes = statement(
    connection,
    `SELECT id, deleted_at IS NOT NULL AS isGone FROM outline_nodes AS volumes
     WHERE project_id = ? AND node_type = 'volume' ORDER BY ${VOLUME_ORDER}`,
  ).all(projectId) as { id: string; isGone: number }[]
  const first = volumes.find(({ isGone }) => !isGone)?.id ?? bringBackVolume(connection, projectId, env)
  if (first === undefined) return false
  const move = statement(
    connection,
    `UPDATE chapters SET volume_id = @to, order_index = order_index + @distance, version = version + 1
     WHERE project_id = @projectId AND volume_id = @from AND deleted_at IS NULL RETURNING id`,
  ).pluck()
  let before: string | undefined
  let hasMoved = false
  for (const { id, isGone } of volumes) {
    if (!isGone || id === first) before = id
    else {
      const place = { to: before ?? first, distance: before === undefined ? -FAR : FAR }
      for (const chapterId of move.all({ projectId, from: id, ...place }) as string[]) {
        recordRaisedVersion(connection, 'chapters', chapterId, 'update', env)
        hasMoved = true
      }
    }
  }
  return hasMoved
}

/** The first one with a living chapter. */
function bringBackVolume(connection: Connection, projectId: string, env: Env): string | undefined {
  const id = statement(
    connection,
    `UPDATE outline_nodes SET deleted_at = NULL, version = version + 1 WHERE id = (
       SELECT volumes.id FROM outline_nodes AS volumes
       WHERE project_id = ? AND node_type = 'volume'
         AND EXISTS (SELECT 1 FROM chapters WHERE volume_id = volumes.id AND deleted_at IS NULL)
       ORDER BY ${VOLUME_ORDER} LIMIT 1
     ) RETURNING id`,
  )
    .pluck()
    .get(projectId) as string | undefined
  if (id === undefined) return undefined
  recordRaisedVersion(connection, 'outline_nodes', id, 'restore', env)
  reviveVolume(connection, id)
  return id
}

/**
 * Numbers of earlier versions, and those that two computers have given at once, can tell another order than the volumes do.
 * Then they are given anew. From the same rows every computer comes to the same numbers, so none takes back another's.
 */
export function mendChapterOrder(connection: Connection, projectId: string, env: Env = systemEnv): void {
  const hasMoved = settleChaptersOfGoneVolumes(connection, projectId, env)
  const isOff = statement(
    connection,
    `SELECT 1 FROM (
       SELECT row_number() OVER (ORDER BY volumes.id IS NOT NULL, ${VOLUME_ORDER}, ${placeOf('chapters')}) AS number,
         chapters.order_index AS place
       FROM chapters LEFT JOIN ${VOLUMES} ON volumes.id = chapters.volume_id
       WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL
     ) WHERE number <> place LIMIT 1`,
  ).get({ projectId })
  if (hasMoved || isOff) reorderChapters(connection, projectId, env)
}

/** The number of a chapter that is added behind the last one of a volume. */
export function nextNumberIn(connection: Connection, projectId: string, volumeId: string): number {
  return statement(
    connection,
    `SELECT count(*) + 1 FROM chapters LEFT JOIN ${VOLUMES} ON volumes.id = chapters.volume_id
     WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL AND (
       volumes.id IS NULL
       OR (${VOLUME_ORDER}) <= (SELECT ${VOLUME_ORDER} FROM outline_nodes AS volumes WHERE id = @volumeId)
     )`,
  )
    .pluck()
    .get({ projectId, volumeId }) as number
}
