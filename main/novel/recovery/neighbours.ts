import { type Connection, statement } from '../../runtime/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  isBefore,
  latestFirst,
  placeBehind,
  placeColumns,
  placeOf,
} from '../chapters/place.ts'

// Where a chapter of the trash belongs: between the two that stood beside it, which may lie in the trash as well.

/** By the columns of `chapter_recovery_packages` that name them. */
export interface Neighbours {
  follows_chapter_id: string | null
  followed_by_chapter_id: string | null
}
type Side = keyof Neighbours

interface LiveChapter extends ChapterPlace {
  volumeId: string | null
}

/** Read before the chapter leaves its place. */
export function readNeighbours(connection: Connection, projectId: string, chapterId: string): Neighbours {
  const place = findLive(connection, chapterId)!
  const next = (condition: string, order: string, from: ChapterPlace) =>
    statement(
      connection,
      `SELECT ${placeColumns('chapters')} FROM chapters
       WHERE project_id = @projectId AND deleted_at IS NULL AND ${condition} ORDER BY ${order} LIMIT 1`,
    ).get({ projectId, ...beforePlace(from) }) as ChapterPlace | undefined
  const earlier = next(isBefore('chapters'), latestFirst('chapters'), place)
  const later = next(`NOT ${isBefore('chapters')}`, placeOf('chapters'), placeBehind(place))
  return {
    follows_chapter_id: nearest(connection, chapterId, 'follows_chapter_id', earlier),
    followed_by_chapter_id: nearest(connection, chapterId, 'followed_by_chapter_id', later),
  }
}

/** The live chapter, unless one of the trash belongs between the two. */
function nearest(
  connection: Connection,
  chapterId: string,
  side: Side,
  live: ChapterPlace | undefined,
): string | null {
  const back = side === 'follows_chapter_id' ? 'followed_by_chapter_id' : 'follows_chapter_id'
  const between = statement(
    connection,
    `SELECT source_chapter_id FROM chapter_recovery_packages
     WHERE ${back} = ? AND restored_chapter_id IS NULL ORDER BY captured_at DESC, rowid DESC LIMIT 1`,
  )
    .pluck()
    .get(chapterId) as string | undefined
  const isBetween = between !== undefined && findLiveNeighbour(connection, between, side)?.id === live?.id
  return (isBetween ? between : live?.id) ?? null
}

/**
 * The number that a chapter of the trash gets when it comes back to its volume: behind the one that it followed, else before
 * the next one. A neighbour in another volume counts only where none is left in this one.
 */
export function numberBetween(
  connection: Connection,
  neighbours: Neighbours,
  volumeId: string,
): number | undefined {
  const [earlier, later] = (['follows_chapter_id', 'followed_by_chapter_id'] as const).map((side) =>
    findLiveNeighbour(connection, neighbours[side], side),
  )
  const leadsBack = earlier && (earlier.volumeId === volumeId || later?.volumeId !== volumeId)
  return leadsBack ? earlier.orderIndex + 1 : later?.orderIndex
}

/** A chapter leaves its place for good: those of the trash that stood beside it now stand beside its own neighbours. */
export function closeGap(connection: Connection, chapterId: string, neighbours: Neighbours): void {
  for (const side of ['follows_chapter_id', 'followed_by_chapter_id'] as const) {
    statement(connection, `UPDATE chapter_recovery_packages SET ${side} = ? WHERE ${side} = ?`).run(
      neighbours[side],
      chapterId,
    )
  }
}

/** From one to the next through those that lie in the trash. */
function findLiveNeighbour(
  connection: Connection,
  chapterId: string | null,
  side: Side,
): LiveChapter | undefined {
  const next = statement(
    connection,
    `SELECT ${side} FROM chapter_recovery_packages WHERE source_chapter_id = ? AND restored_chapter_id IS NULL`,
  ).pluck()
  const seen = new Set<string>()
  let id = chapterId
  while (id && !seen.has(id)) {
    const live = findLive(connection, id)
    if (live) return live
    seen.add(id)
    id = (next.get(id) as string | null | undefined) ?? null
  }
  return undefined
}

const findLive = (connection: Connection, chapterId: string): LiveChapter | undefined =>
  statement(
    connection,
    `SELECT ${placeColumns('chapters')}, volume_id AS volumeId FROM chapters WHERE id = ? AND deleted_at IS NULL`,
  ).get(chapterId) as LiveChapter | undefined
