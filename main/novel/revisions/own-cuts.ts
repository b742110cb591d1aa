import { type Connection, type Env, statement } from '../../runtime/index.ts'
import { snapshotChapterRevision } from './copies.ts'

/** So many characters are much in any chapter, also in a single paragraph. */
const LONG_PASSAGE = 3000

/**
 * Called before a chapter's row takes in what its author has written. Undo ends with the program, and whoever has selected
 * all by mistake and typed on may see it the next morning.
 */
export function keepLargeCut(connection: Connection, chapterId: string, textNow: string, env: Env): void {
  const before = statement(connection, 'SELECT plain_text FROM chapters WHERE id = ? AND deleted_at IS NULL')
    .pluck()
    .get(chapterId) as string | null | undefined
  if (!before || !isLargeCut(before, textNow)) return
  // The assistant's writes and a restore take their own.
  const latest = statement(
    connection,
    'SELECT plain_text FROM chapter_revisions WHERE chapter_id = ? ORDER BY created_at DESC, id DESC LIMIT 1',
  )
    .pluck()
    .get(chapterId)
  if (latest !== before) snapshotChapterRevision(connection, chapterId, 'cut', env)
}

/** Whether half of a text is gone, or a long passage of it. A paragraph that is being written anew is no loss. */
export function isLargeCut(before: string, now: string): boolean {
  const large = Math.min(LONG_PASSAGE, before.length / 2)
  // After most pauses that is all there is to look at.
  if (lengthOfChange(before, now) < large) return false
  // By clauses, so that a name that changes everywhere takes nothing away.
  const gone = missing(before, now, /[\n.,;:!?。，、；：！？…]+/).reduce((sum, { length }) => sum + length, 0)
  if (gone >= LONG_PASSAGE) return true
  if (gone < large) return false
  return now.trim() === '' || missing(before, now, /\n+/).length > 1
}

/** How many characters of a text lie between the ends that another one shares with it. */
function lengthOfChange(before: string, now: string): number {
  const shorter = Math.min(before.length, now.length)
  let start = 0
  while (start < shorter && before[start] === now[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === now.at(-1 - end)) end++
  return before.length - start - end
}

function missing(before: string, now: string, end: RegExp): string[] {
  const left = new Set(now.split(end))
  return before.split(end).filter((piece) => !left.has(piece))
}
