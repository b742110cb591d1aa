import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { MAX_OWN_WORDS } from '../../../shared/research/index.ts'
import { getActiveAgentCommand } from '../../assistant/record/index.ts'
import { type Connection, type LocalDatabase, pauseEvery, registerAccountCache } from '../../runtime/index.ts'
import { readHeldText } from '../books/held-texts.ts'
import { ReadTexts } from './read-texts.ts'
import { DECONSTRUCT } from './research-runs.ts'

// While a book is read, long words of the author's may be pasted from it. Before they are stored they are held against its text.

interface Message {
  sessionId: string
  /** Of the books that it points at. */
  revisionIds: readonly string[]
}

const SLICE_MS = 10
const MAX_WEIGHED = 20

/** By the latest long texts, what of each is its author's own. */
const weighed = new Map<string, string>()
registerAccountCache(() => weighed.clear())

/** The text without what repeats the book; undefined where nobody can tell. */
export const ownWordsOf = (text: string): string | undefined => weighed.get(text)

/** For texts that are about to be stored: to look through a whole book takes longer than a write may. */
export async function weighOwnWords(
  database: LocalDatabase,
  { sessionId, references }: { sessionId: string; references: readonly AiAgentTaskReference[] },
  texts: readonly string[],
): Promise<void> {
  const long = texts.filter((text) => text.length > MAX_OWN_WORDS)
  const revisionIds = references.flatMap((one) => (one.type === 'research_source' ? one.revisionId : []))
  const books = long.length > 0 && database.read((db) => readBooksOf(db, { sessionId, revisionIds }))
  if (!books) return
  for (const [text, own] of await withoutBooks(books, long)) weighed.set(text, own)
  for (const text of [...weighed.keys()].slice(0, -MAX_WEIGHED)) weighed.delete(text)
}

/** For a page that keeps what is not sent yet: whether long words repeat nothing of the books that they are about. */
export async function areWordsOwn(
  database: LocalDatabase,
  { words, ...message }: Message & { words: string },
): Promise<boolean> {
  const books = database.read((db) => readBooksOf(db, message))
  return books !== null && (await withoutBooks(books, [words])).get(words) === words
}

/** By text, what of it is its author's own. */
async function withoutBooks(books: Books, texts: readonly string[]): Promise<Map<string, string>> {
  const read = new ReadTexts()
  const pause = pauseEvery(SLICE_MS)
  for (const { title, body } of books.flatMap(({ chapters }) => chapters)) {
    read.add(body, [title])
    await pause()
  }
  return new Map(texts.map((text) => [text, read.withoutCopies(text)]))
}

/** For a page, before it sends them. */
export const areLongWordsStored = (
  connection: Connection,
  { isAboutBook, ...message }: Message & { isAboutBook: boolean },
): boolean =>
  (!isAboutBook && getActiveAgentCommand(connection, message.sessionId)?.name !== DECONSTRUCT) ||
  readBooksOf(connection, message) !== null

type Books = NonNullable<ReturnType<typeof readBooksOf>>

/** The books that a conversation is about; null when there is none, or the text of one is gone. */
function readBooksOf(connection: Connection, message: Message) {
  const revisionIds = connection
    .prepare(
      `SELECT r.id FROM reference_source_revisions r JOIN reference_sources s ON s.id = r.source_id
       WHERE s.deleted_at IS NULL AND r.id IN (
         SELECT value FROM json_each(@named)
         UNION SELECT json_extract(reference.value, '$.revisionId')
           FROM ai_assistant_runs, json_each(turn_context_json, '$.references') reference
           WHERE session_id = @sessionId
         UNION SELECT t.source_revision_id
           FROM research_run_owners o JOIN deconstruction_tasks t ON t.id = o.task_id
           WHERE o.session_id = @sessionId)`,
    )
    .pluck()
    .all({ sessionId: message.sessionId, named: JSON.stringify(message.revisionIds) }) as string[]
  const texts = revisionIds.map(readHeldText)
  const known = texts.filter((text) => text !== undefined)
  return known.length > 0 && known.length === texts.length ? known : null
}
