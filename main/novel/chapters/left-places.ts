import { z } from 'zod'
import {
  type Connection,
  type Env,
  readSetting,
  SETTING_KEYS,
  statement,
  writeSetting,
} from '../../runtime/index.ts'
import { presentChapterId } from '../recovery/index.ts'
import { placeOf } from './place.ts'

// A chapter that was put into another volume by mistake and back again stands where it stood, and chapters that go to another volume one
// after the other stay in their order. Only this computer knows the places.

const leftPlaces = z.array(
  z.object({
    chapterId: z.string(),
    volumeId: z.string(),
    /** The chapter before it, also one that has left the volume earlier, or the volume itself. No two follow the same one. */
    follows: z.string(),
  }),
)
type LeftPlace = z.infer<typeof leftPlaces>[number]
/** Nobody takes back what was moved so many chapters ago. */
const MOST = 200

const readPlaces = (connection: Connection): LeftPlace[] =>
  leftPlaces.catch([]).parse(readSetting(connection, SETTING_KEYS.leftPlaces))

/** For a chapter that leaves its volume, where it stands behind `follows`. */
export function notePlace(connection: Connection, left: LeftPlace, env: Env): void {
  const { chapterId, volumeId } = left
  const others = readPlaces(connection).filter(
    (place) => place.chapterId !== chapterId || place.volumeId !== volumeId,
  )
  let { follows } = left
  for (const place of others)
    if (place.volumeId === volumeId && place.follows === follows) follows = place.chapterId
  writeSetting(connection, SETTING_KEYS.leftPlaces, [...others, { ...left, follows }].slice(-MOST), env)
}

const NUMBER_IN_VOLUME =
  'SELECT order_index FROM chapters WHERE id = ? AND volume_id = ? AND deleted_at IS NULL'

/** The number that a chapter has back in a volume, where it goes before another one of this number. */
export function findPlace(connection: Connection, chapterId: string, volumeId: string): number | undefined {
  const places = readPlaces(connection).filter((place) => place.volumeId === volumeId)
  const findLive = statement(connection, NUMBER_IN_VOLUME).pluck()
  const findDeleted = statement(
    connection,
    'SELECT follows_chapter_id FROM chapter_recovery_packages WHERE source_chapter_id = ?',
  ).pluck()
  const seen = new Set<string>()
  let id: string | null | undefined = chapterId
  while (id && !seen.has(id)) {
    seen.add(id)
    const known: string = id
    id =
      places.find((place) => place.chapterId === known)?.follows ??
      (findDeleted.get(known) as string | null | undefined)
    if (id === volumeId) return 0
    if (!id) return undefined
    id = presentChapterId(connection, id)
    const number = findLive.get(id, volumeId) as number | undefined
    if (number !== undefined) return number + 1
  }
  return undefined
}

/**
 * The number with which a chapter goes to another volume, before another one of this number there: its own, unless that would put it
 * out of order with those that have gone the same way. It is still where it was.
 */
export function numberAmongMoved(
  connection: Connection,
  { id, volumeId, orderIndex }: { id: string; volumeId: string; orderIndex: number },
  to: string,
): number {
  const places = readPlaces(connection).filter((place) => place.volumeId === volumeId)
  const left = new Map(places.map((place) => [place.follows, place.chapterId]))
  const find = `SELECT id FROM chapters WHERE volume_id = ? AND deleted_at IS NULL ORDER BY ${placeOf('chapters')}`
  // All that stand in the volume or stood there, in their order.
  const order = new Set<string>()
  for (const first of [volumeId, ...(statement(connection, find).pluck().all(volumeId) as string[])])
    for (let next: string | undefined = first; next && !order.has(next); next = left.get(next))
      order.add(next)
  const ids = [...order]
  const findLive = statement(connection, NUMBER_IN_VOLUME).pluck()
  const firstOf = (others: readonly string[]) => {
    for (const other of others) {
      const number = findLive.get(presentChapterId(connection, other), to) as number | undefined
      if (number !== undefined) return number
    }
    return undefined
  }
  const earlier = firstOf(ids.slice(0, ids.indexOf(id)).reverse())
  if (earlier !== undefined && earlier >= orderIndex) return earlier + 1
  return Math.min(orderIndex, firstOf(ids.slice(ids.indexOf(id) + 1)) ?? orderIndex)
}
