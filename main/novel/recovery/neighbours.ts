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

// A volume has one order of chapters, of which some lie in the trash. Each of those knows which one it follows, and no two
// follow the same one, so they come back in that order whatever happens to the others, and wherever the volume goes.

/** By the columns of `chapter_recovery_packages` that name them. */
export interface Neighbours {
  /** Live, or in the trash as well; the volume itself where the chapter was its first one. */
  follows_chapter_id: string | null
  /** The next live one. It counts only where another computer took away what the chapter followed. */
  followed_by_chapter_id: string | null
}
const SIDES = ['follows_chapter_id', 'followed_by_chapter_id'] as const

interface LiveChapter extends ChapterPlace {
  volumeId: string
}

/** Read before the chapter leaves its place. */
export function readNeighbours(connection: Connection, projectId: string, chapterId: string): Neighbours {
  const place = findLive(connection, chapterId)!
  const next = (condition: string, order: string, from: ChapterPlace) =>
    statement(
      connection,
      `SELECT id FROM chapters
       WHERE project_id = @projectId AND volume_id = @volumeId AND deleted_at IS NULL AND ${condition}
       ORDER BY ${order} LIMIT 1`,
    )
      .pluck()
      .get({ projectId, volumeId: place.volumeId, ...beforePlace(from) }) as string | undefined
  const earlier = next(isBefore('chapters'), latestFirst('chapters'), place)
  const later = next(`NOT ${isBefore('chapters')}`, placeOf('chapters'), placeBehind(place))
  // Behind all that was deleted between the two.
  const follower = `SELECT source_chapter_id FROM chapter_recovery_packages
    WHERE follows_chapter_id = ? AND restored_chapter_id IS NULL`
  return {
    follows_chapter_id: walk(connection, follower, earlier ?? place.volumeId).at(-1) || null,
    followed_by_chapter_id: later ?? null,
  }
}

/** For a chapter of the trash that comes back to its volume, and goes there before another one of this number. */
export function numberInVolume(
  connection: Connection,
  chapterId: string,
  volumeId: string,
): number | undefined {
  for (const side of SIDES) {
    const neighbour = `SELECT ${side} FROM chapter_recovery_packages
      WHERE source_chapter_id = ? AND restored_chapter_id IS NULL`
    for (const id of walk(connection, neighbour, chapterId)) {
      if (id === volumeId) return 0
      const live = findLive(connection, id)
      if (live?.volumeId === volumeId) return live.orderIndex + (side === 'follows_chapter_id' ? 1 : 0)
    }
  }
  return undefined
}

/** A chapter leaves its place for good: those of the trash that stood beside it now stand beside its own neighbours. */
export function closeGap(connection: Connection, chapterId: string, neighbours: Neighbours): void {
  for (const side of SIDES) {
    statement(connection, `UPDATE chapter_recovery_packages SET ${side} = ? WHERE ${side} = ?`).run(
      neighbours[side],
      chapterId,
    )
  }
}

/** A chapter or volume has come back with a new id: those of the trash that stood beside it still do. */
export const renameNeighbour = (connection: Connection, from: string, to: string): void =>
  closeGap(connection, from, { follows_chapter_id: to, followed_by_chapter_id: to })

/** From one to the next, which the query answers. */
function walk(connection: Connection, query: string, from: string): string[] {
  const next = statement(connection, query).pluck()
  const seen = new Set<string>()
  for (let id: unknown = from; typeof id === 'string' && !seen.has(id); id = next.get(id)) seen.add(id)
  return [...seen]
}

const findLive = (connection: Connection, chapterId: string): LiveChapter | undefined =>
  statement(
    connection,
    `SELECT ${placeColumns('chapters')}, volume_id AS volumeId FROM chapters WHERE id = ? AND deleted_at IS NULL`,
  ).get(chapterId) as LiveChapter | undefined
